// The menus of the board, as rows for the shell's context menu. Commands that can't act on the selection are left out.

import type { Point, Size } from '../../../../src/common/board/model/records.ts';
import { SECTION_PRESETS, sectionMenuCurrent } from '../../../../src/common/board/editing/sections.ts';
import type { MenuItem } from '../../../../web/core/records/menu.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { revealSelection } from '../gestures/navigating.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { editText, textKind } from '../text/edited-text.ts';
import type { BoardActions } from './actions.ts';
import * as arranging from './arranging.ts';
import { offeredMakers } from './card-makers.ts';
import { duplicateSelected } from './clipboard.ts';
import { BOARD_OFF } from './features.ts';
import { reverseLink, setLinkArrows, setLinkRoute } from './connecting.ts';
import { deleteSelected } from './deleting.ts';
import { freeSpot } from './free-spot.ts';
import { insertDiagram, insertLanes, insertSection } from './inserting.ts';
import { removeCardPicture } from './pictures.ts';
import { placeMemo, placeShape, stampSize } from './placing.ts';
import { selectedItems } from './selected.ts';
import { copyStyle } from './styles.ts';
import { placeZone } from './zones.ts';

/**
 * The room addMenu looks for when it has no point. The spot found serves the memo, zone, section,
 * materials and plant rows alike.
 */
const MEMO_SIZE: Size = { width: 240, height: 140 };

/**
 * Shared by the menu builders, which each take out only what they need. The rows they return hold
 * on to the surface, so many commands read the board when a row is chosen and not when the menu
 * was built.
 */
export interface MenuContext {
  surface: BoardSurface;
  actions: BoardActions;
  tr: Tr;
  /** Asks for a picture file for a card. */
  pickPicture(cardId: string): void;
  /** Asks for files to put on the board. */
  importFiles(accept: string): void;
}

/** The rows that can be used, without a separator at an end or after another. */
function usable(rows: readonly MenuItem[]): MenuItem[] {
  // A new list is built and the rows given are not changed. For example, separator, A, separator,
  // separator, B, separator becomes A, separator, B.
  const shown: MenuItem[] = [];
  for (const row of rows) {
    if (row === '-') {
      // A separator needs a row before it in the result, not in the input. So two separators also
      // merge when all the rows between them were dropped.
      if (shown.length > 0 && shown.at(-1) !== '-') shown.push(row);
    } else if (row && typeof row === 'object' && !row.disabled) {
      // Submenus are filtered by the same rules. A row without children gives undefined here and
      // stays, while a row whose submenu has nothing left is dropped, since it would open onto
      // nothing.
      const children = row.children && usable(row.children);
      if (children?.length !== 0) shown.push({ ...row, children });
    }
  }
  // While looping it isn't known whether a usable row will still follow, so a separator left at
  // the end is taken off afterwards.
  while (shown.at(-1) === '-') shown.pop();
  return shown;
}

/** What can be put on the board at a point, or else where there is room for it. */
export function addMenu(context: MenuContext, point?: Point): MenuItem[] {
  const { surface, actions, tr } = context;
  // With a point, the size doesn't matter and everything lands there. Without one, the size
  // decides where there is room.
  const spot = (size: Size) => point ?? freeSpot(surface, size);
  // Found once, while the menu is built. Shapes, lanes and diagrams call spot only when their row
  // is chosen, and so look for room on the board as it is then.
  const at = spot(MEMO_SIZE);
  // Wraps an insert so that its result is brought into view, unless the user pointed at the place.
  // The insert has to come first, because what is revealed is the selection it leaves.
  const shown = (insert: () => void) => () => {
    insert();
    if (!point) revealSelection(surface);
  };
  // Room is sought for the same stampSize that placeShape uses by default, so the shape fits the
  // spot that was found.
  const shape = (kind: string) => shown(() => placeShape(surface, kind, spot(stampSize(kind))));
  const diagram = (kind: 'mind' | 'tree' | 'timeline') => shown(() => insertDiagram(surface, kind, spot, tr));
  // A feature that is switched off leaves false in the list, which usable removes when this
  // becomes the submenu of boardMenu. The card makers at the end get the point itself and not the
  // spot found above, so without a point the choice of place is left to them.
  return [
    { icon: 'type', label: tr('canvasMemo'), fn: shown(() => placeMemo(surface, at)) },
    { icon: 'square', label: tr('canvasRect'), fn: shape('rectangle') },
    { icon: 'circle', label: tr('canvasEllipse'), fn: shape('ellipse') },
    { icon: 'minus', label: tr('canvasLine'), fn: shape('line') },
    !BOARD_OFF.has('files') && { icon: 'folder', label: tr('canvasRegion'), fn: () => void placeZone(surface, at) },
    !BOARD_OFF.has('region') && {
      icon: 'rectangleHorizontal',
      label: tr('canvasSection'),
      children: sectionMenu(context, at),
    },
    { icon: 'columns3', label: tr('canvasLaneV'), fn: shown(() => insertLanes(surface, 'v', spot)) },
    { icon: 'rows3', label: tr('canvasLaneH'), fn: shown(() => insertLanes(surface, 'h', spot)) },
    { icon: 'network', label: tr('canvasInsertMind'), fn: diagram('mind') },
    { icon: 'gitFork', label: tr('canvasInsertTree'), fn: diagram('tree') },
    { icon: 'calendar', label: tr('canvasInsertTime'), fn: diagram('timeline') },
    { icon: 'smile', label: tr('canvasMaterial'), fn: () => actions.toggle({ name: 'materials', at }) },
    { icon: 'fileCode', label: tr('canvasPlant'), fn: () => actions.toggle({ name: 'plant', at }) },
    ...offeredMakers().map(({ icon, label, place }) => ({ icon, label: tr(label), fn: () => place(surface, point) })),
  ];
}

/** The sizes in which a section can be placed. */
export function sectionMenu({ surface, tr }: MenuContext, at: Point): MenuItem[] {
  const { sectionPick } = surface.kit;
  // The mark depends on the tool in hand as well as on the last pick, so both are read each time
  // the menu is built.
  const current = sectionMenuCurrent(sectionPick.value, surface.tool.value);
  const row = (id: string, label: string, use: () => unknown): MenuItem => ({
    label,
    selected: id === current,
    fn: () => {
      // Stored before use runs, so that the pick is already 'custom' when the section tool is
      // taken up.
      sectionPick.value = id;
      use();
    },
  });
  // A preset inserts a section at the point straight away. The custom row places nothing and only
  // switches to the section tool.
  return [
    ...SECTION_PRESETS.map(({ id }) =>
      row(id, id.toUpperCase(), () => insertSection(surface, at, tr('canvasSection'), id)),
    ),
    row('custom', tr('canvasSectionCustom'), () => surface.setTool('section')),
  ];
}

/**
 * These rows act on the link with the given id, whether or not it is selected. Each arrow row
 * names the ends that get an arrow, so "none" passes an empty object. Leaving out the route, as
 * the elbow row does, is the counterpart of passing 'curve'.
 */
function linkMenu({ surface: { board }, tr }: MenuContext, id: string): MenuItem[] {
  return [
    { icon: 'minus', label: tr('canvasArrowNone'), fn: () => setLinkArrows(board, id, {}) },
    { icon: 'arrowRight', label: tr('canvasArrowEnd'), fn: () => setLinkArrows(board, id, { to: true }) },
    { icon: 'arrowLeft', label: tr('canvasArrowStart'), fn: () => setLinkArrows(board, id, { from: true }) },
    { icon: 'move', label: tr('canvasArrowBoth'), fn: () => setLinkArrows(board, id, { from: true, to: true }) },
    { icon: 'repeat', label: tr('canvasArrowReverse'), fn: () => reverseLink(board, id) },
    { icon: 'cornerDownLeft', label: tr('canvasEdgeElbow'), fn: () => setLinkRoute(board, id) },
    { icon: 'gitBranch', label: tr('canvasEdgeCurve'), fn: () => setLinkRoute(board, id, 'curve') },
  ];
}

/** The menu for what lies at a point. `pasteInto` pastes into the text that is being edited, if one is. */
export function boardMenu(
  context: MenuContext,
  at: Point,
  hit: string,
  pasteInto?: (() => unknown) | null,
): MenuItem[] {
  const { surface, actions, tr, pickPicture } = context;
  const { board, kit, item } = surface;
  const toChat = { icon: 'chat', label: tr('canvasToChat'), fn: actions.exports.toChat };
  const copy = { icon: 'copy', label: tr('canvasCopy'), fn: actions.copy };
  // Passing the point on means that additions land where the menu was opened and the view isn't
  // moved.
  const add = { icon: 'plus', label: tr('canvasAdd'), children: addMenu(context, at) };
  // Deletes the selection, not what was hit, also when it is shown in the menu of a link.
  const remove = { icon: 'trash', label: tr('canvasDelete'), fn: () => deleteSelected(surface) };
  const hitItem = item(hit);
  // A link under the pointer gets a short menu of its own, whatever else is selected. On a
  // read-only board it is passed over here and gets the read-only rows below.
  if (hitItem?.kind === 'edge' && !board.readonly.value) {
    return usable([add, ...linkMenu(context, hit), remove, '-', toChat]);
  }

  const { cards, elements, links } = selectedItems(surface);
  // Links alone can be deleted or sent to the chat, but not cut, copied or duplicated. With just
  // one link selected hasItem is false and hasAny is true.
  const hasItem = cards.length + elements.length > 0;
  const hasAny = hasItem || links.length > 0;
  // Only the two rows that leave the board as it is remain. With nothing selected both are
  // disabled, and the menu is empty.
  if (board.readonly.value)
    return usable([
      { ...copy, disabled: !hasItem },
      { ...toChat, disabled: !hasAny },
    ]);

  // The card under the pointer comes before the first selected one, so the picture row can concern
  // a card that isn't selected.
  const card = hitItem?.kind === 'node' ? hitItem.record : cards[0];
  // A drawing that was hit goes before any card, so its text is the one opened even while cards
  // are selected.
  const edited = hitItem?.kind === 'draw' ? hit : (card?.id ?? '');
  // The check mark is taken when the menu is built, but the value is read again when the row is
  // chosen, so the click flips the current state.
  const toggle = (icon: string, label: string, on: { value: boolean }): MenuItem => ({
    icon,
    label,
    checked: on.value,
    fn: () => (on.value = !on.value),
  });
  // Disabled rows vanish here and are not greyed out, because usable drops them. With nothing hit
  // or selected, Add, Paste and the three toggles still remain, and the last separator goes along
  // with the chat row behind it.
  return usable([
    add,
    card?.diagram &&
      (card.image
        ? { icon: 'image', label: tr('canvasNodeImageClear'), fn: () => removeCardPicture(surface, card.id) }
        : { icon: 'image', label: tr('canvasNodeImage'), gesture: true, fn: () => pickPicture(card.id) }),
    {
      icon: 'edit',
      label: tr('canvasEdit'),
      disabled: !textKind(item(edited), 'text'),
      // Uses the id settled when the menu was built, unlike the rows that pass only the surface.
      fn: () => editText(surface, edited),
    },
    { icon: 'scissors', label: tr('canvasCut'), disabled: !hasItem, fn: actions.cut },
    { ...copy, disabled: !hasItem },
    { icon: 'clipboard', label: tr('canvasPaste'), fn: pasteInto ?? (() => actions.paste(at)) },
    { icon: 'filePlus', label: tr('canvasDuplicate'), disabled: !hasItem, fn: () => duplicateSelected(surface) },
    {
      icon: 'paintbrush',
      label: tr('canvasCopyStyle'),
      disabled: !hasItem,
      checked: kit.brush.value !== '',
      fn: () => copyStyle(surface),
    },
    {
      icon: arranging.isLocked(surface) ? 'lockOpen' : 'lock',
      label: tr(arranging.isLocked(surface) ? 'canvasUnlock' : 'canvasLock'),
      disabled: cards.length === 0,
      // The icon and label name what choosing the row will do, so a locked selection is offered
      // unlocking. Only cards count here: a selection of shapes alone has no such row.
      fn: () => arranging.toggleLock(surface),
    },
    { ...remove, disabled: !hasAny },
    {
      icon: 'arrowUp',
      label: tr('canvasFront'),
      disabled: !hasItem,
      fn: () => arranging.bringSelected(surface, 'front'),
    },
    {
      icon: 'arrowDown',
      label: tr('canvasBack'),
      disabled: !hasItem,
      fn: () => arranging.bringSelected(surface, 'back'),
    },
    {
      icon: 'layers',
      label: tr('canvasGroup'),
      disabled: !arranging.canGroup(surface),
      fn: () => arranging.group(surface),
    },
    {
      icon: 'squareDashed',
      label: tr(arranging.ungroupsSection(surface) ? 'canvasSectionRemove' : 'canvasUngroup'),
      disabled: !arranging.canUngroup(surface),
      // One command serves both labels. It isn't told which one was shown, so ungroupsSection has
      // to agree with what ungroup does.
      fn: () => arranging.ungroup(surface),
    },
    '-',
    toggle('copy', tr('canvasQuickCreate'), kit.quickCreate),
    toggle('scan', tr('canvasPrecisePick'), kit.precisePick),
    toggle('maximize', tr('canvasShowSize'), kit.showSize),
    '-',
    { ...toChat, disabled: !hasAny },
  ]);
}

/** How the selected items can be arranged. */
export function arrangeMenu({ surface, tr }: MenuContext): MenuItem[] {
  // Gives back a handler and doesn't arrange yet, so building the menu moves nothing. The align
  // helper below works the same way.
  const arrange = (mode: arranging.ArrangeMode) => () => arranging.arrange(surface, mode);
  const align = (edge: arranging.AlignEdge) => () => arranging.align(surface, edge);
  // Distributing evens out the gaps between items, and two items have only one gap. The rows are
  // returned without passing through usable, so here they stay in the list as disabled.
  const isFew = arranging.layoutCount(surface) < 3;
  return [
    { icon: 'layout', label: tr('canvasArrangeCompact'), fn: arrange('compact') },
    { icon: 'layoutGrid', label: tr('canvasArrangeGrid'), fn: arrange('grid') },
    { icon: 'columns', label: tr('canvasArrangeRow'), fn: arrange('row') },
    { icon: 'rows', label: tr('canvasArrangeCol'), fn: arrange('column') },
    '-',
    { icon: 'alignLeft', label: tr('canvasAlignLeft'), fn: align('left') },
    { icon: 'alignCenter', label: tr('canvasAlignCenterX'), fn: align('centerX') },
    { icon: 'alignRight', label: tr('canvasAlignRight'), fn: align('right') },
    { icon: 'arrowUp', label: tr('canvasAlignTop'), fn: align('top') },
    { icon: 'alignJustify', label: tr('canvasAlignCenterY'), fn: align('centerY') },
    { icon: 'arrowDown', label: tr('canvasAlignBottom'), fn: align('bottom') },
    '-',
    {
      icon: 'columns',
      label: tr('canvasDistH'),
      disabled: isFew,
      fn: () => arranging.distribute(surface, 'horizontal'),
    },
    { icon: 'rows', label: tr('canvasDistV'), disabled: isFew, fn: () => arranging.distribute(surface, 'vertical') },
  ];
}

/** Matching sizes, and the layouts that are proposed before they are applied. */
export function matchMenu({ actions: { sizes }, tr }: MenuContext): MenuItem[] {
  // The mark shows the mode that was in force when the menu was built; it doesn't follow later
  // changes while the list is kept.
  const match = (mode: arranging.SizeMode, label: string): MenuItem => ({
    label,
    selected: sizes.mode() === mode,
    fn: () => sizes.match(mode),
  });
  return [
    match('width', tr('canvasMatchWidth')),
    match('height', tr('canvasMatchHeight')),
    match('both', tr('canvasMatchBoth')),
  ];
}

export function layoutMenu({ actions: { proposal }, tr }: MenuContext): MenuItem[] {
  // The four rows cover every LayoutKind, so a kind added there needs a row here to be offered.
  return [
    { icon: 'network', label: tr('canvasOrganizeMind'), fn: () => proposal.propose('mind') },
    { icon: 'layoutGrid', label: tr('canvasOrganizeGrid'), fn: () => proposal.propose('grid') },
    { icon: 'palette', label: tr('canvasOrganizeGroup'), fn: () => proposal.propose('regroup') },
    { icon: 'fileText', label: tr('canvasOrganizeSummary'), fn: () => proposal.propose('summary') },
  ];
}

/** The kinds of file whose content can be put on the board. */
export function importMenu({ importFiles, tr }: MenuContext): MenuItem[] {
  // The rows that ask for a file carry the gesture mark, as the picture row of boardMenu does.
  // Browsers open a file chooser only in answer to a user's action, so that call must not be put
  // off until later.
  const row = (icon: string, label: string, accept: string): MenuItem => ({
    icon,
    label,
    gesture: true,
    fn: () => importFiles(accept),
  });
  // Each filter is a comma-separated list of file endings, and the first row takes two of them.
  return [
    row('file', tr('canvasImportDrawio'), '.drawio,.xml'),
    row('network', tr('canvasImportMm'), '.mm'),
    row('list', tr('canvasImportOpml'), '.opml'),
    row('layers', tr('canvasImportCanvas'), '.canvas'),
    row('pen', tr('canvasImportDrawing'), '.excalidraw'),
  ];
}

export function exportMenu({ surface, actions: { exports }, tr }: MenuContext): MenuItem[] {
  const { clearExport } = surface.kit;
  const png = (size: 'large' | 'medium' | 'small') => () => exports.png(size);
  // An outline is made from cards, so both outline rows are disabled when only shapes or links are
  // selected. The picture and PDF rows don't depend on the selection here.
  const noCards = selectedItems(surface).cards.length === 0;
  return [
    {
      icon: 'download',
      label: tr('canvasExportPng'),
      children: [
        { label: tr('canvasExportLarge'), fn: png('large') },
        { label: tr('canvasExportMedium'), fn: png('medium') },
        { label: tr('canvasExportSmall'), fn: png('small') },
        {
          label: tr('canvasExportClear'),
          checked: clearExport.value,
          // Exports nothing itself. It flips a setting shared through the kit, while the rows
          // above pass on only their size.
          fn: () => (clearExport.value = !clearExport.value),
        },
      ],
    },
    { icon: 'download', label: tr('canvasExportPdf'), fn: exports.pdf },
    { icon: 'copy', label: tr('canvasCopyImage'), fn: exports.copyImage },
    { icon: 'download', label: tr('canvasExportMm'), disabled: noCards, fn: () => exports.outline('mm') },
    { icon: 'download', label: tr('canvasExportOpml'), disabled: noCards, fn: () => exports.outline('opml') },
  ];
}
