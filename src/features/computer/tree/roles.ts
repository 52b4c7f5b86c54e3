/** The words of macOS, UI Automation and AT-SPI for each role that a browser snapshot would show. */
const RAW_NAMES = {
  button: ['button', 'pushbutton', 'push button', 'togglebutton', 'toggle button', 'splitbutton'],
  link: ['link', 'hyperlink'],
  textfield: ['textfield', 'edit', 'textbox', 'text', 'password text', 'passwordtext'],
  textarea: ['textarea'],
  searchbox: ['searchbox', 'searchfield', 'search box'],
  combobox: ['combobox', 'combo box', 'popupbutton'],
  listbox: ['listbox'],
  list: ['list'],
  option: ['option'],
  listitem: ['listitem', 'list item'],
  checkbox: ['checkbox', 'check box'],
  radio: ['radio', 'radiobutton', 'radio button'],
  switch: ['switch'],
  slider: ['slider'],
  spinbutton: ['spinbutton', 'spinner', 'spin button', 'incrementor'],
  tab: ['tab', 'tabitem', 'page tab'],
  tablist: ['tablist', 'page tab list'],
  menu: ['menu'],
  menubar: ['menubar', 'menu bar'],
  menuitem: [
    'menuitem',
    'menu item',
    'menubaritem',
    'menuitemcheckbox',
    'check menu item',
    'menuitemradio',
    'radio menu item',
  ],
  tree: ['tree', 'outline'],
  treeitem: ['treeitem', 'tree item'],
  heading: ['heading', 'header'],
  image: ['image', 'img', 'icon'],
  cell: ['cell', 'gridcell', 'table cell', 'dataitem'],
  row: ['row', 'table row'],
  table: ['table', 'datagrid'],
  text: ['static', 'statictext', 'label'],
  window: ['window', 'frame'],
  dialog: ['dialog', 'sheet', 'alert'],
  toolbar: ['toolbar', 'tool bar'],
  group: [
    'group',
    'pane',
    'radiogroup',
    'custom',
    'scrollarea',
    'scroll area',
    'splitter',
    'statusbar',
    'status bar',
    'tool tip',
    'tooltip',
  ],
  scrollbar: ['scrollbar', 'scroll bar'],
  progressbar: ['progressbar', 'progress bar', 'progressindicator'],
  document: ['document', 'document web', 'document frame'],
  separator: ['separator'],
};

const ROLE_MAP = new Map(Object.entries(RAW_NAMES).flatMap(([role, names]) => names.map((name) => [name, role])));

export const INTERACTIVE: ReadonlySet<string> = new Set(
  [
    'button link textfield textarea searchbox combobox listbox option',
    'checkbox radio switch slider spinbutton tab menuitem',
  ].flatMap((line) => line.split(' ')),
);

export const INTERESTING: ReadonlySet<string> = new Set([
  ...INTERACTIVE,
  ...'treeitem heading image cell row table listitem text dialog menu list tree progressbar'.split(' '),
]);

export function normalizeRole(raw = ''): string {
  const name = raw
    .trim()
    .replace(/^AX(?=.)/, '')
    .toLowerCase();
  return ROLE_MAP.get(name) ?? name;
}

/** Every name that a driver may have for a role, the role itself first. */
export function rawRolesFor(role: string): string[] {
  const wanted = role.toLowerCase();
  if (!wanted) return [];
  return [...new Set([wanted, ...ROLE_MAP.keys().filter((name) => ROLE_MAP.get(name) === wanted)])];
}
