/*
 * Describes the fields of the publishing form and shapes their values for sending. Each `when`
 * decides from the current settings whether a field applies, and changing the range clears the
 * chosen staff and departments. Values of hidden fields stay in the settings, so `writeSettings`
 * checks the same conditions again: with range 1 both reminders go out as 0, whatever was switched
 * on before.
 */
import { audience } from '@/kit/form/audience.ts'
import { date, type Field, radio, yesNo } from '@/kit/form/fields.ts'
import type { QuestionnairePublishSettings } from '../api.ts'

/**
 * Range 2 is the choice limited to the organization. Fields and sending both rely on this one
 * test.
 */
const isInside = ({ range }: QuestionnairePublishSettings) => range === 2

/** Who fills in, until when and how. */
export const settingFields: Field<QuestionnairePublishSettings>[] = [
  radio(
    'range',
    '谁可以填',
    [
      { value: 1, label: '任何人可填写' },
      { value: 2, label: '仅组织内填写' },
    ],
    { changed: (settings) => Object.assign(settings, { staff_ids: '', depart_ids: '' }) },
  ),
  radio(
    'all_staff',
    '是否发送全员',
    [
      { value: 1, label: '是' },
      { value: 0, label: '否' },
    ],
    { when: isInside },
  ),
  audience('staff_ids', 'depart_ids', '发送范围', {
    title: '请选择发送人',
    required: '请选择发送范围',
    // Choosing recipients makes sense only inside the organization, and only when not everybody is
    // addressed.
    when: (settings) => isInside(settings) && !settings.all_staff,
  }),
  yesNo('platform_push', '公众号提醒', { when: isInside }),
  yesNo('internal_push', '站内提醒', { when: isInside, hint: () => '开启后可发送站内消息通知对方填写' }),
  yesNo('write_limit', '每人限填一次'),
  yesNo('expiration', '填表结束时间'),
  date('expiration_time', '结束时间', {
    placeholder: '请选择结束时间',
    required: '请选择结束时间',
    // The time is asked for only while the deadline is on; once it is off, `writeSettings` sends
    // '' for it.
    when: ({ expiration }) => expiration === 1,
    hint: () => '表单不可再填写的时间',
  }),
  yesNo('is_modify', '可修改已提交内容'),
  yesNo('is_anonymous', '匿名填写'),
  audience('visible_staff_ids', 'visible_depart_ids', '谁可以看统计', { title: '请选择人员' }),
]

/** What is sent: what doesn't apply any more is left out. */
export const writeSettings = (settings: QuestionnairePublishSettings) => ({
  depart_ids: settings.depart_ids,
  visible_depart_ids: settings.visible_depart_ids,
  range: settings.range,
  staff_ids: isInside(settings) && !settings.all_staff ? settings.staff_ids : '',
  platform_push: isInside(settings) ? settings.platform_push : 0,
  internal_push: isInside(settings) ? settings.internal_push : 0,
  expiration: settings.expiration,
  expiration_time: settings.expiration ? settings.expiration_time : '',
  visible_staff_ids: settings.visible_staff_ids,
  write_limit: settings.write_limit,
  is_modify: settings.is_modify,
  is_anonymous: settings.is_anonymous,
  all_staff: settings.all_staff,
})
