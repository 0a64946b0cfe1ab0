export interface MenuItemOptions {
  label?: string
  type?: 'normal' | 'separator' | 'checkbox'
  enabled?: boolean
  visible?: boolean
  checked?: boolean
  click?: () => void
}

/** The menu of a tray icon. */
export class Menu {
  private constructor(readonly items: readonly MenuItemOptions[]) {}
  static buildFromTemplate(template: MenuItemOptions[]): Menu {
    return new Menu(template.filter((item) => item.visible !== false))
  }
  /** Windows here have no menu bar, so there is nothing to set but `null`. */
  static setApplicationMenu(_menu: null): void {}
}
