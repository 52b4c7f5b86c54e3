/*
 * Turns the panel of table buttons that the editor library (Vditor) makes into a bar of its own
 * look, and works out where it goes. `skinTablePanel` finds a key for the buttons, repaints them
 * from `TABLE_BUTTONS`, adds one that deletes the table, and only then sets separators and tips,
 * which depend on the final row of buttons. The state lives in the DOM, as data attributes and
 * class names, so a panel can be passed in again without doubling anything. `placeTableBar` stands
 * apart and only computes a position.
 */
import { type BarPlace, lineBox, type LooseBox, placeAnchoredBar } from '../selection/place-bar.ts';
import styles from './table-bar.css?inline';
import { TABLE_BUTTONS } from './table-buttons.ts';

const STYLE_ID = 'ostrel-table-bar';
const BUTTONS = 'button.vditor-icon';

/** The keys of the library's types that stand for one button each. */
const KEY_OF: Readonly<Record<string, string>> = {
  up: 'up',
  down: 'down',
  left: 'left',
  center: 'center',
  right: 'right',
  deleteRow: 'delete-row',
  deleteColumn: 'delete-column',
};

/** The name of a panel button in the icon set; empty for one that stays as the library made it. */
export function iconKey(button: Element): string {
  const use = button.querySelector('use');
  // The icon reference names the button most exactly: '#vditor-icon-insert-rowb' becomes
  // 'insert-rowb'. Older SVG markup keeps it in `xlink:href`.
  const drawn = (use?.getAttribute('href') ?? use?.getAttribute('xlink:href') ?? '').replace(/^#(vditor-icon-)?/, '');
  // An own-property check, so that a name such as 'constructor' isn't taken for a button.
  if (Object.hasOwn(TABLE_BUTTONS, drawn)) return drawn;
  const type = button.getAttribute('data-type') ?? '';
  if (type !== 'insertRow' && type !== 'insertColumn') return KEY_OF[type] ?? '';
  // Both insert buttons of a kind carry the same type, so their order decides: the first inserts
  // before and gets the 'b', as in 'insert-rowb', the second gets 'insert-row'.
  const alike = [...(button.parentElement?.querySelectorAll(`[data-type="${type}"]`) ?? [])];
  return `insert-${type === 'insertRow' ? 'row' : 'column'}${alike.indexOf(button) > 0 ? '' : 'b'}`;
}

export function paintButton(button: HTMLElement, key: string): void {
  const look = TABLE_BUTTONS[key];
  const tip = look?.tip() ?? '';
  // Painting wipes the icon that `iconKey` reads, so the key is stored for `placeSeparators` to
  // find later.
  Object.assign(button.dataset, { skinned: '1', iconKey: key });
  // Otherwise the browser would show its own tool tip beside the painted one.
  button.removeAttribute('title');
  if (tip) {
    button.dataset.tip = tip;
    button.setAttribute('aria-label', tip);
  }
  if (!look) return;
  // This replaces the button's whole content, so the tip has to be appended afterwards.
  button.innerHTML = look.icon;
  const label = button.ownerDocument.createElement('span');
  label.className = 'vow-tip';
  label.textContent = tip;
  button.append(label);
}

export function placeSeparators(panel: Element): void {
  // One separator means that the panel is done; a second pass would double them.
  if (panel.querySelector('.omd-fsep')) return;
  let previous: number | undefined;
  for (const button of panel.querySelectorAll<HTMLElement>(BUTTONS)) {
    const group = TABLE_BUTTONS[button.dataset.iconKey || iconKey(button)]?.group;
    if (group === undefined) continue;
    // A line goes where the group number rises. Groups 1 1 2 2 3 get one before the first 2 and
    // one before the 3; buttons without a known group are passed over.
    if (previous !== undefined && group > previous) {
      const separator = panel.ownerDocument.createElement('i');
      separator.className = 'omd-fsep';
      button.before(separator);
    }
    previous = group;
  }
}

/** Tips at the ends of the bar would be cut off if they stood centred. */
export function alignTips(panel: Element): void {
  const buttons = [...panel.querySelectorAll(BUTTONS)];
  const last = buttons.length - 2;
  buttons.forEach((button, i) => {
    const tip = button.querySelector('.vow-tip');
    // The first two tips align to the start and the last two to the end. With three buttons the
    // middle one stays centred, and with two neither changes. Forced toggles also clear classes
    // from an earlier pass.
    tip?.classList.toggle('is-start', i < 2 && i < last);
    tip?.classList.toggle('is-end', i >= last && i > 1);
  });
}

/** Makes the library's panel of table buttons the table bar, once. False for a panel of another kind. */
export function skinTablePanel(
  panel: HTMLElement,
  { onDelete }: { onDelete?: (table: Element) => void } = {},
): boolean {
  if (!panel.querySelector('[data-type="insertRow"]')) return false;
  const page = panel.ownerDocument;
  if (!page.getElementById(STYLE_ID)) {
    page.head.append(Object.assign(page.createElement('style'), { id: STYLE_ID, textContent: styles }));
  }
  panel.classList.add('omd-table-bar');
  for (const remove of panel.querySelectorAll('[data-type="remove"]')) remove.remove();
  for (const button of panel.querySelectorAll<HTMLElement>(BUTTONS)) {
    // The mark alone isn't enough: if the content was drawn anew, the tip is gone and the button
    // needs painting again.
    if (button.dataset.skinned === '1' && button.querySelector('.vow-tip')) continue;
    const key = iconKey(button);
    if (key) paintButton(button, key);
  }
  // Has to come before the next two steps, which go by the buttons present.
  if (!panel.querySelector('[data-type="deleteTable"]')) addDeleteTable(panel, onDelete);
  placeSeparators(panel);
  alignTips(panel);
  return true;
}

function addDeleteTable(panel: HTMLElement, onDelete?: (table: Element) => void): void {
  const page = panel.ownerDocument;
  const button = page.createElement('button');
  button.type = 'button';
  // The class that `BUTTONS` looks for, so separators and tips take this button in as well.
  button.className = 'vditor-icon';
  button.dataset.type = 'deleteTable';
  paintButton(button, 'table');
  button.addEventListener('click', (event) => {
    event.preventDefault();
    // Keeps the click from handlers further up, which would otherwise see it too.
    event.stopPropagation();
    // The table is looked up at the click, from where the selection starts. A text node has no
    // `closest`, so its parent element is asked instead. Outside a table nothing happens.
    const anchor = page.getSelection()?.anchorNode;
    const element = anchor?.nodeType === 1 ? (anchor as Element) : anchor?.parentElement;
    const table = element?.closest('table');
    if (table) onDelete?.(table);
  });
  const before = panel.querySelector('[data-type="deleteColumn"]');
  if (before) before.after(button);
  else panel.append(button);
}

/** Above the table and in line with its left edge, as a place inside the scrolled surface. `zoom` is the table's. */
export function placeTableBar(
  table: LooseBox,
  surface: LooseBox,
  size: { width: number; height: number },
  { left = 0, top = 0 }: { left?: number; top?: number } = {},
  zoom = 1,
): BarPlace | null {
  const z = zoom > 0 ? zoom : 1;
  const box = lineBox(table);
  // Scaled before placing, so that the bar keeps its own size: at zoom 1.5 a table at 100 with
  // width 400 counts as 150 and 600.
  const line = { left: box.left * z, top: box.top * z, width: box.width * z, height: box.height * z };
  const found = placeAnchoredBar({ lines: [line] }, surface, size, { align: 'start' });
  // The offsets are added after placing, so they don't affect whether there is room; null, for no
  // place, is passed on.
  return found && { ...found, left: found.left + left, top: found.top + top };
}
