/*
 * Maps key presses to what they do on the board. createBoardKeys builds one table out of the short
 * key lists and the fixed entries, and returns the handler that looks a press up there by its
 * signature. A command that returns false lets the event travel on, and after any other result the
 * event is stopped here. Escape works its way through several layers of state, one for each press.
 */
import { translateNodes } from '../../../../src/common/board/editing/cards.ts';
import { translateElements } from '../../../../src/common/board/editing/elements.ts';
import { nodesInside } from '../../../../src/common/board/editing/sections.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import { eventAccel } from '../../../../web/core/keys/accelerators.ts';
import type { BoardActions } from '../commands/actions.ts';
import { canGroup, group } from '../commands/arranging.ts';
import { CARD_MAKERS } from '../commands/card-makers.ts';
import { duplicateSelected } from '../commands/clipboard.ts';
import { deleteSelected } from '../commands/deleting.ts';
import { BOARD_OFF } from '../commands/features.ts';
import { takeShape } from '../commands/stamps.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { ToolName } from './gesture.ts';
import { createViewCycle, fitAll, fitSelection, zoomIn, zoomOut } from './navigating.ts';
import type { StagePointer } from './pointer.ts';
import type { BoardSurface } from './surface.ts';

const TOOL_KEYS: Readonly<Record<string, ToolName>> = {
  v: 'select',
  h: 'hand',
  p: 'pen',
  j: 'highlight',
  e: 'eraser',
  c: 'link',
  t: 'memo',
};
/**
 * The values are shape names for takeShape, while those of the makers below are ids that are
 * looked up in CARD_MAKERS.
 */
const SHAPE_KEYS = { r: 'roundRect', s: 'rectangle', o: 'circle', d: 'diamond', l: 'line' };
const MAKER_KEYS = { m: 'record', w: 'web', i: 'image' };
const ARROWS = { arrowleft: [-1, 0], arrowright: [1, 0], arrowup: [0, -1], arrowdown: [0, 1] } as const;

/** Moves what is selected, and with a section its cards. */
export function nudge({ board, item }: BoardSurface, dx: number, dy: number): void {
  const { value: ids } = board.selection;
  // A section's record is moved by its own id, so the cards that lie inside it have to be
  // collected as well.
  const inside = ids.flatMap((id) => {
    const section = item(id);
    return section?.kind === 'node' && isGroup(section.record) ? nodesInside(board.doc.value, section.record) : [];
  });
  // The set keeps a card from counting twice when it is selected together with its section.
  // Connectors are taken out, so a selection of nothing but connectors ends at the next line
  // without a change.
  const moved = new Set([...ids, ...inside.map(({ id }) => id)].filter((id) => item(id)?.kind !== 'edge'));
  if (moved.size === 0) return;
  // Cards and drawing elements move in the same change, and both functions get the full set of
  // ids.
  board.change(({ doc, drawing }) => ({
    doc: translateNodes(doc, moved, dx, dy),
    drawing: translateElements(drawing, moved, dx, dy),
  }));
}

/**
 * Takes the ids of cards first, then drawing elements, then connectors.
 */
export function selectAll({ state, selection }: Pick<BoardSession, 'state' | 'selection'>): void {
  const { doc, drawing } = state.value;
  selection.value = [...doc.nodes, ...drawing.elements, ...doc.edges].map(({ id }) => id);
}

interface Context {
  surface: BoardSurface;
  actions: BoardActions;
  pointer: Pick<StagePointer, 'cancel'>;
}

/** The board's keys. They work while the board has the focus, and nothing in a text. */
export function createBoardKeys({ surface, actions, pointer }: Context) {
  const { board, kit, tool, spacePan } = surface;
  // Made once for the handler, so that the cycle remembers between two presses which view comes
  // next.
  const nextView = createViewCycle(surface);
  const toggle = (cell: { value: boolean }) => () => (cell.value = !cell.value);

  function make(id: string): void {
    // Returns nothing either way, so the key of a maker that is switched off is still used up and
    // does not reach the window.
    if (!BOARD_OFF.has(id)) CARD_MAKERS.find((maker) => maker.id === id)?.place(surface);
  }
  // When the feature is off this gives true and not false, so the key is used up here too.
  const section = () => BOARD_OFF.has('region') || surface.setTool('section');
  const zone = () => BOARD_OFF.has('files') || surface.setTool('region');

  // Arrows move by 1 board unit, and by 10 with Shift: shift+arrowleft calls nudge with -10 and 0.
  const commands = new Map<string, () => unknown>([
    ...Object.entries(TOOL_KEYS).map(([key, name]) => [key, () => surface.setTool(name)] as const),
    ...Object.entries(SHAPE_KEYS).map(([key, shape]) => [key, () => takeShape(surface, shape)] as const),
    ...Object.entries(MAKER_KEYS).map(([key, id]) => [key, () => make(id)] as const),
    ...Object.entries(ARROWS).flatMap(([key, [dx, dy]]) => [
      [key, () => nudge(surface, dx, dy)] as const,
      [`shift+${key}`, () => nudge(surface, 10 * dx, 10 * dy)] as const,
    ]),
    ['backspace', () => deleteSelected(surface)],
    ['delete', () => deleteSelected(surface)],
    ['mod+z', board.undo],
    ['mod+shift+z', board.redo],
    ['mod+y', board.redo],
    ['mod+d', () => duplicateSelected(surface)],
    ['mod+shift+c', () => actions.exports.copyImage()],
    ['g', zone],
    ['shift+s', section],
    ['u', () => canGroup(surface) && group(surface)],
    ['+', () => zoomIn(surface)],
    ['=', () => zoomIn(surface)],
    ['-', () => zoomOut(surface)],
    ['0', () => fitAll(surface)],
    ['1', nextView],
    ['f', () => fitSelection(surface)],
    ['n', toggle(kit.outlineOn)],
    ['k', toggle(kit.mapOn)],
    ['shift+g', toggle(kit.gridOn)],
    ['shift+q', toggle(kit.quickCreate)],
    ['q', () => actions.menuButton.value?.click()],
    ['escape', escape],
  ]);

  /** Closes what was opened last. False when there is nothing, so that the window's own Escape has its turn. */
  function escape(): boolean {
    // The order matters: when something was closed, a gesture under way is left alone until the
    // next Escape.
    if (actions.close() || pointer.cancel()) return true;
    if (tool.value !== 'select' || spacePan.value) {
      spacePan.value = false;
      surface.setTool('select');
      return true;
    }
    // Has to be read before the selection is emptied, or the answer would be false each time.
    const hasSelection = board.selection.value.length > 0;
    board.selection.value = [];
    return hasSelection;
  }

  // A signature without an entry is tried again without Shift, if a single character follows:
  // shift+v selects as v does, while shift+s and shift+g have entries of their own. For
  // shift+delete there is no such second try.
  return function onKeydown(event: KeyboardEvent): void {
    const signature = eventAccel(event);
    // A held key repeats, which would turn this on and off.
    if (signature === 'space' && !event.repeat) spacePan.value = !spacePan.value;
    // Shift makes no difference to a key that has no use with it.
    const command = commands.get(signature) ?? commands.get(signature.replace(/^shift\+(?=.$)/, ''));
    // Space has no entry in the table but is stopped all the same, its repeats included, so that
    // holding it doesn't scroll the page.
    if (signature !== 'space' && (!command || command() === false)) return;
    event.preventDefault();
    event.stopPropagation();
  };
}
