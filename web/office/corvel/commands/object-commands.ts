/*
 * Registers the commands that put charts, pictures, text boxes, lines and shapes on a sheet, and
 * those that arrange, group, turn and recolor what is selected there. Charts come from a dialog
 * and pictures from a picker, while the drawing tools only arm a tool on the sheet's objects.
 * Changes to existing objects go through objects.commit, which hands a callback the list and the
 * selected ids and takes back a new list. Commands can be enabled on a protected sheet, so those
 * that insert objects ask isForbidden when they run. The menus at the end refer to commands by id,
 * so an id changed here must change there too.
 */
import type { ChartRecord } from '../../suite/charts/model.ts';
import type { MenuEntry, MenuItem } from '../../suite/contract.ts';
import {
  alignObjects,
  type Alignment,
  canGroup,
  deleteObjects,
  flipObjects,
  groupObjects,
  type Order,
  orderObjects,
  turnObjects,
  ungroupObjects,
} from '../../suite/drawing/edit/arrange.ts';
import { highestId } from '../../suite/drawing/edit/records.ts';
import { MENU } from '../../suite/drawing/geometry/menu.ts';
import { getPreset } from '../../suite/drawing/geometry/presets.ts';
import type { ChartObject, DrawingObject } from '../../suite/drawing/model.ts';
import { pickFiles } from '../../suite/files/pick.ts';
import { pickClipArt } from '../../suite/picture/clip-art-dialog.ts';
import { picturesFrom } from '../../suite/picture/picture-from-file.ts';
import { edited } from '../../suite/source/origins.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { regionAround } from '../grid/moves.ts';
import { intersection, isOneCell } from '../model/ranges.ts';
import { Sheet } from '../model/workbook.ts';
import { askChart } from '../objects/chart-dialog.ts';
import type { ChartSource } from '../objects/chart-data.ts';
import { liveChart } from '../objects/live-charts.ts';
import type { SheetObjects } from '../objects/sheet-objects.ts';
import type { Workspace } from '../workspace.ts';

/** Points; the size of a new chart on a sheet, and of one that has a sheet to itself. */
const CHART = { w: 360, h: 216 };
const WHOLE_SHEET = { x: 0, y: 0, w: 733, h: 480 };

export interface ChartWizard {
  /** With `sheet`, the chart gets a sheet of its own. */
  open: (options?: { sheet?: boolean }) => Promise<void>;
}

/**
 * The wizard comes as a function and is asked for each time a chart command runs, so the one that
 * opens need not be the one returned here, nor exist yet at registration.
 */
export function addObjectCommands(workspace: Workspace, objects: SheetObjects, wizard: () => ChartWizard): ChartWizard {
  const { mayEditCells } = workspace;
  // Counts from the objects present at the time of the call: with 7 as the highest id it gives 8.
  // Call it when the object is about to be added, not before a dialog is awaited.
  const nextId = () => highestId(objects.objects) + 1;

  /** The selected cells, or the block around a single one. */
  function chosenCells(): ChartSource | undefined {
    const { sheet, selection } = workspace;
    // Of several selected ranges, the first alone is charted.
    const [only] = selection.ranges;
    const used = sheet.used();
    if (!only || !used) return undefined;
    // Cutting to the used cells keeps a whole selected column from becoming a source of mostly
    // empty rows: column B on a sheet used in A1:D20 gives B1:B20. A selection that misses the
    // used cells gives no source.
    const range = intersection(isOneCell(only) ? regionAround(sheet, selection) : only, used);
    return range ? { sheet, range } : undefined;
  }

  async function open({ sheet: ownSheet = false } = {}): Promise<void> {
    const { wb, sheet } = workspace;
    // Protection of objects concerns the current sheet, so it does not stop a chart that gets a
    // sheet of its own.
    if (!ownSheet && workspace.isForbidden('objects')) return;
    // A sheet that is not a worksheet offers no cells, so the dialog then starts without a source.
    const source = sheet.kind === 'worksheet' ? chosenCells() : undefined;
    const chart = await askChart(wb, source ? { source } : {});
    if (!chart) return;
    if (!ownSheet) {
      const id = nextId();
      const { x, y, w, h } = objects.page;
      // Centers the chart on the page but keeps it at least 12 points from the left and top edges.
      // On a page 800 wide the offset is (800 - 360) / 2 = 220; on one 380 wide it would be 10, so
      // 12 is used.
      const place = { x: x + Math.max(12, (w - CHART.w) / 2), y: y + Math.max(12, (h - CHART.h) / 2), ...CHART };
      objects.add('Insert Chart', [{ kind: 'chart', id: String(id), name: `Chart ${id}`, part: '', chart, ...place }]);
      return;
    }
    // The sheet, its page, its drawing and its place in the workbook are set within one edit, so
    // that they form a single step.
    workspace.edit('Chart on new sheet', () => {
      const own = new Sheet(wb, wb.nextSheetName('Chart'), { kind: 'chart' });
      // The sheet is new and holds nothing else, so id and name are fixed instead of counted.
      const object: ChartObject = { kind: 'chart', id: '2', name: 'Chart 1', part: '', chart, ...WHOLE_SHEET };
      wb.history.set(own, 'page', { ...own.page, landscape: true });
      wb.history.set(own, 'drawing', [{ anchor: { type: 'sheet', ...WHOLE_SHEET }, object }]);
      // The new sheet goes in front of the active one, and toSpliced leaves the old array as it
      // was. With active at 2, the chart sheet takes index 2 and the old sheet moves to 3; raising
      // active keeps it on that old sheet until activate below moves to 3 - 1 = 2.
      wb.history.set(wb, 'sheets', wb.sheets.toSpliced(wb.active, 0, own));
      wb.active++;
      wb.history.touchStructure();
    });
    workspace.activate(wb.active - 1);
  }

  cmd('insertChart', {
    label: '&Chart...',
    icon: 'barChart3',
    enabled: mayEditCells,
    run: () => wizard().open(),
  });
  cmd('newSheetChart', {
    label: 'Chart on new sheet',
    // This adds a sheet and leaves the cells alone, so it depends on the lock of the workbook and
    // not on mayEditCells.
    enabled: () => !workspace.readOnly && !workspace.wb.isLocked,
    run: () => wizard().open({ sheet: true }),
  });

  async function editChart(object: ChartObject): Promise<void> {
    const { wb } = workspace;
    // The dialog starts from what liveChart returns for the object, not from the record stored in
    // it. Without a live chart no dialog opens, and a dialog that returns nothing changes nothing.
    const old = liveChart(wb, object);
    const chart = old && (await askChart(wb, { chart: old }));
    if (chart) replace('Edit Chart', object, chart);
  }
  const replace = (label: string, object: ChartObject, chart: ChartRecord) => {
    objects.select([object.id]);
    // The object is found again by id in the list as it is at commit time. The other objects are
    // passed through as they are, and if the id is gone the list keeps its content.
    objects.commit(label, (list) =>
      list.map((one) => (one.id === object.id ? edited(one as ChartObject, { chart }) : one)),
    );
  };
  // Hooks into the opening of an object on the sheet; kinds other than charts are ignored. The
  // dialog is not waited for.
  objects.open = (object) => {
    if (object.kind === 'chart') void editChart(object);
  };
  // Looks at the first selected object only, so a chart further down the selection does not count.
  const chartHere = () => {
    const [only] = objects.selection;
    return only?.kind === 'chart' ? only : undefined;
  };
  cmd('editChart', {
    label: '&Edit Chart...',
    enabled: () => !workspace.readOnly && chartHere() !== undefined,
    run: () => {
      const object = chartHere();
      return object && editChart(object);
    },
  });

  // Builds a command from a way of getting files, so the file picker, the clip art dialog and
  // files already at hand share the same steps. Protection is checked before pick is called, so
  // nobody chooses files that could not be inserted.
  const insertPictures = (pick: () => Promise<readonly File[]> | readonly File[]) => async () => {
    if (workspace.isForbidden('objects')) return;
    const files = await pick();
    const { x, y, w, h } = objects.page;
    // The middle of the page with a tenth left free on each side: a page of 1000 by 500 at 0, 0
    // gives a room of 800 by 400 at 100, 50.
    const room = { x: x + w * 0.1, y: y + h * 0.1, w: w * 0.8, h: h * 0.8 };
    const pictures = await picturesFrom(files, () => room, nextId);
    if (pictures.length > 0) objects.add('Insert Picture', pictures);
  };
  objects.insertPictures = (files) => insertPictures(() => files)();
  cmd('insertPicture', {
    label: '&Picture...',
    icon: 'image',
    enabled: mayEditCells,
    run: insertPictures(() => pickFiles('image/*', true)),
  });
  cmd('insertClipArt', {
    label: 'Clip &Art...',
    icon: 'clipart',
    enabled: mayEditCells,
    run: insertPictures(pickClipArt),
  });
  // Choosing a tool adds nothing yet. Protection is still checked here, before the user starts to
  // draw.
  const tool = (id: string, label: string, icon: string, run: () => void) =>
    cmd(id, {
      label,
      icon,
      enabled: mayEditCells,
      run: () => {
        if (!workspace.isForbidden('objects')) run();
      },
    });
  tool('insertTextBox', '&Text Box', 'type', () => objects.setTool({ kind: 'textBox' }));
  tool('insertLine', '&Line', 'minus', () => objects.setTool({ kind: 'line', geom: 'line' }));
  cmd('insertShape', {
    label: '&Shape',
    enabled: mayEditCells,
    // The menu passes the name of a geometry; a call without a string draws a rectangle.
    run: (geom) => {
      if (!workspace.isForbidden('objects'))
        objects.setTool({ kind: 'shape', geom: typeof geom === 'string' ? geom : 'rect' });
    },
  });

  /* ------------------------------------------------------- what is selected */

  const some = () => !workspace.readOnly && objects.ids.size > 0;
  // The label doubles as the name of the committed change. By default something must be selected
  // and the workspace writable.
  const arrange = (
    id: string,
    label: string,
    change: Parameters<SheetObjects['commit']>[1],
    enabled: () => boolean = some,
  ) => cmd(id, { label, enabled, run: () => objects.commit(label, change) });
  arrange('deleteObjects', '&Delete', deleteObjects);
  cmd('groupObjects', {
    label: '&Group',
    enabled: () => some() && canGroup(objects.objects, objects.ids),
    run: () => {
      // Grouping is worked out before the commit because the id of the new group is needed
      // afterwards. The selection comes last, since the group is in the list only after the
      // commit.
      const grouped = groupObjects(objects.objects, objects.ids, 'Group');
      objects.commit('&Group', () => grouped.objects);
      objects.select([grouped.id]);
    },
  });
  cmd('ungroupObjects', {
    label: '&Ungroup',
    enabled: () => some() && objects.selection.some(({ kind }) => kind === 'group'),
    run: () => {
      // The same order as for grouping: the ids of the freed objects are kept, and they are
      // selected once they are back in the list.
      const freed = ungroupObjects(objects.objects, objects.ids);
      objects.commit('&Ungroup', () => freed.objects);
      objects.select(freed.ids);
    },
  });
  const order = (id: string, label: string, way: Order) =>
    arrange(id, label, (list, ids) => orderObjects(list, ids, way));
  order('bringToFront', 'Bring to &Front', 'front');
  order('sendToBack', 'Send to &Back', 'back');
  order('bringForward', 'Bring For&ward', 'forward');
  order('sendBackward', 'Send Bac&kward', 'backward');
  // Aligning needs at least two selected objects; the page is passed along as well.
  const align = (id: string, label: string, way: Alignment) =>
    arrange(
      id,
      label,
      (list, ids) => alignObjects(list, ids, way, objects.page),
      () => some() && objects.ids.size > 1,
    );
  align('objectsLeft', 'Align &Left', 'left');
  align('objectsCenter', 'Align &Center', 'center');
  align('objectsRight', 'Align &Right', 'right');
  align('objectsTop', 'Align &Top', 'top');
  align('objectsMiddle', 'Align &Middle', 'middle');
  align('objectsBottom', 'Align &Bottom', 'bottom');
  arrange('rotateObjects', '&Rotate Right 90°', (list, ids) => turnObjects(list, ids, 90));
  arrange('flipObjects', '&Flip Horizontal', (list, ids) => flipObjects(list, ids, 'across'));

  // One shape or connector in the selection is enough to enable the command, but change is called
  // for each selected object. It must therefore return unchanged the kinds it cannot color.
  const color = (id: string, label: string, change: (object: DrawingObject, hex: string) => DrawingObject) =>
    cmd(id, {
      label,
      enabled: () => some() && objects.selection.some(({ kind }) => kind === 'shape' || kind === 'connector'),
      run: () => {
        // Starts 100 pixels left of the middle of the window, whatever the position of the object.
        const place = { left: innerWidth / 2 - 100, bottom: 120 };
        colorMenu(place, { mode: 'fill' }, (pick) => {
          const hex = typeof pick === 'string' ? pick : '';
          objects.commit(label, (list, ids) =>
            list.map((object) => (ids.has(object.id) ? change(object, hex) : object)),
          );
        });
      },
    });
  color('objectFill', 'F&ill Color...', (object, hex) =>
    object.kind === 'shape' ? edited(object, { fill: hex ? { t: 'solid', c: hex, a: 1 } : { t: 'none' } }) : object,
  );
  color('objectLine', '&Line Color...', (object, hex) => {
    if (object.kind !== 'shape' && object.kind !== 'connector') return object;
    const { line } = object;
    // A missing or hidden line has no look to build on, so it starts solid, with its former width
    // or 1. The || also turns a width of 0 into 1, as a line that is given a color should show.
    const old = line && line.t !== 'none' ? line : { w: line?.w || 1, dash: 'solid' };
    // Takes ref out of the look, so the new line carries the chosen color without the old
    // reference. The undefined ref in front lets the destructuring work for a line that has none.
    const { ref: _, ...look } = { ref: undefined, ...old };
    // A removed line keeps its width: one of width 3 becomes none with w 3, and a color chosen
    // later brings back 3, though with a solid dash.
    return edited<DrawingObject>(object, { line: hex ? { ...look, c: hex, a: 1 } : { t: 'none', w: old.w } });
  });
  return { open };
}

/** The shapes to draw, by category. */
export const shapeMenu = (): MenuItem => ({
  label: '&Shapes',
  icon: 'square',
  sub: Object.entries(MENU).map(([category, names]) => ({
    label: category,
    sub: names.map((geom) => ({ label: getPreset(geom).label, cmd: 'insertShape', arg: geom })),
  })),
});

/**
 * A lone '-' between the names stays in the list as an entry of its own.
 */
const ids = (names: string): string[] => names.split(' ');

/** What a right click on an object offers. */
export const objectEntries = (): MenuEntry[] => [
  ...ids('cut copy paste deleteObjects - editChart objectFill objectLine -'),
  { label: '&Order', sub: ids('bringToFront sendToBack bringForward sendBackward') },
  { label: '&Align', sub: ids('objectsLeft objectsCenter objectsRight - objectsTop objectsMiddle objectsBottom') },
  ...ids('groupObjects ungroupObjects rotateObjects flipObjects'),
];
