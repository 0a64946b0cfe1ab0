/*
 * Ties each kind of field to the component that edits it and, for files, pictures and rows, to one
 * that displays its value. The table is typed by `FieldKind`, so a new kind doesn't compile until
 * it has an entry. Entries may be empty, as for `slot` and `own`, so whoever reads the table has
 * to cope with a missing control or view.
 */
import { type Component, defineAsyncComponent } from 'vue'
import BoxesInput from './controls/BoxesInput.vue'
import ChoiceInput from './controls/ChoiceInput.vue'
import DateInput from './controls/DateInput.vue'
import DatesInput from './controls/DatesInput.vue'
import FilesInput from './controls/FilesInput.vue'
import FilesView from './controls/FilesView.vue'
import NumberInput from './controls/NumberInput.vue'
import PeopleInput from './controls/PeopleInput.vue'
import RadioInput from './controls/RadioInput.vue'
import ShownValue from './controls/ShownValue.vue'
import SwitchInput from './controls/SwitchInput.vue'
import TextInput from './controls/TextInput.vue'
import TimeInput from './controls/TimeInput.vue'
import type { Field, FieldKind, Option } from './fields.ts'

/** What every control is given, beside the value that it changes. */
export interface Control {
  /**
   * Several kinds share one component, such as `date`, `month` and `days`, and the field is what
   * tells them apart.
   */
  field: Field
  /**
   * The whole record, as a control may concern more than its own key: an audience keeps its
   * departments under a second one.
   */
  record: Record<string, unknown>
  options: readonly Option[]
  placeholder: string
  disabled: boolean
  clearable: boolean
  /** What the company calls the fields, by key. */
  names: Readonly<Record<string, string>>
}

// Only few forms have these, and they are large.
const TreeInput = defineAsyncComponent(() => import('./controls/TreeInput.vue'))
/**
 * The import runs when the component is first rendered, so it appears a moment later than those
 * imported above.
 */
const RegionInput = defineAsyncComponent(() => import('./controls/RegionInput.vue'))
const ItemRows = defineAsyncComponent(() => import('./controls/ItemRows.vue'))
/**
 * Apart from `ItemRows`, so that showing rows doesn't load what edits them.
 */
const ItemTable = defineAsyncComponent(() => import('./controls/ItemTable.vue'))

/** The control of each kind of field, and what shows its value where words aren't enough. */
export const controls: Readonly<Record<FieldKind, { control?: Component; view?: Component }>> = {
  text: { control: TextInput },
  notes: { control: TextInput },
  number: { control: NumberInput },
  date: { control: DateInput },
  datetime: { control: DateInput },
  month: { control: DateInput },
  time: { control: TimeInput },
  days: { control: DateInput },
  dates: { control: DatesInput },
  choice: { control: ChoiceInput },
  choices: { control: ChoiceInput },
  radio: { control: RadioInput },
  boxes: { control: BoxesInput },
  tree: { control: TreeInput },
  trees: { control: TreeInput },
  region: { control: RegionInput },
  person: { control: PeopleInput },
  people: { control: PeopleInput },
  switch: { control: SwitchInput },
  files: { control: FilesInput, view: FilesView },
  pictures: { control: FilesInput, view: FilesView },
  rows: { control: ItemRows, view: ItemTable },
  shown: { control: ShownValue },
  slot: {},
  own: {},
}
