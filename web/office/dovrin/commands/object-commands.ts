/*
 * Registers the commands that draw on a slide, arrange its objects and paint them, and builds the
 * menu of shapes. Drawing commands set or clear the editor's current tool and leave the objects
 * alone. Arranging and painting work out a new list from the editor's list and the selected ids,
 * then commit it under a label. Whether a command is available is given as a function, so it
 * follows the current slide and selection.
 */
import type { MenuEntry, MenuItem } from '../../suite/contract.ts';
import {
  alignObjects,
  type Alignment,
  canGroup,
  canTurn,
  distributeObjects,
  flipObjects,
  groupObjects,
  type Order,
  orderObjects,
  turnObjects,
  ungroupObjects,
} from '../../suite/drawing/edit/arrange.ts';
import { changeObjects } from '../../suite/drawing/edit/records.ts';
import type { DrawingTool } from '../../suite/drawing/edit/tools.ts';
import { MENU } from '../../suite/drawing/geometry/menu.ts';
import { preview } from '../../suite/drawing/geometry/geometry.ts';
import { getPreset } from '../../suite/drawing/geometry/presets.ts';
import type { Color, DrawingObject } from '../../suite/drawing/model.ts';
import { edited } from '../../suite/source/origins.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import type { Presentation } from '../model/presentation.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import { anchorFor, colorFrom } from './colors.ts';
import { formatObjects, lineOf } from './format-dialog.ts';

/**
 * Each row becomes a command of its own. The line and the arrow differ only in their arrow flag,
 * so kind and geom alone do not tell the tools apart.
 */
const TOOLS: readonly (readonly [id: string, label: string, icon: string, tool: DrawingTool])[] = [
  ['drawLine', '&Line', 'line', { kind: 'line', geom: 'line' }],
  ['drawArrow', '&Arrow', 'arrowTool', { kind: 'line', geom: 'line', arrow: true }],
  ['drawRectangle', '&Rectangle', 'rect', { kind: 'shape', geom: 'rect' }],
  ['drawOval', '&Oval', 'oval', { kind: 'shape', geom: 'ellipse' }],
  ['drawConnector', 'Straight &Connector', 'line', { kind: 'line', geom: 'straightConnector1' }],
  ['drawElbow', '&Elbow Connector', 'network', { kind: 'line', geom: 'bentConnector3', arrow: true }],
  ['drawCurvedConnector', 'Cur&ved Connector', 'spline', { kind: 'line', geom: 'curvedConnector3', arrow: true }],
  ['drawFreeform', '&Freeform', 'freeform', { kind: 'freeform' }],
  ['drawCurve', 'C&urve', 'curve', { kind: 'curve' }],
];

/** The shapes to draw, by category. */
export const shapeItems = (): MenuItem[] => [
  {
    label: '&Lines',
    sub: ['drawLine', 'drawArrow', 'drawElbow', 'drawCurvedConnector', '-', 'drawFreeform', 'drawCurve'],
  },
  ...Object.entries(MENU).map(([category, names]) => ({
    label: category,
    sub: names.map((geom): MenuEntry => ({
      label: getPreset(geom).label,
      html: preview(geom, 16),
      cmd: 'drawShape',
      arg: geom,
    })),
  })),
];

/** Commands that draw shapes and lines, give them another look, and put them in order. */
export function addObjectCommands(presentation: Presentation, editor: SlideEditor): void {
  const { objects } = editor;
  // The base of the other conditions here: the presentation can be changed and there is a current
  // slide.
  const mayEdit = () => !presentation.readOnly && presentation.slide !== undefined;
  // Compares tools by content, as two equal ones need not be the same object. JSON text depends on
  // the order of keys, so a tool must list them as the table does.
  const isSame = (tool: DrawingTool) => JSON.stringify(editor.tool) === JSON.stringify(tool);
  for (const [id, label, icon, tool] of TOOLS) {
    // Choosing the tool that is already active puts it away.
    const run = () => editor.setTool(isSame(tool) ? null : tool);
    cmd(id, { label, icon, enabled: mayEdit, checked: () => isSame(tool), run });
  }
  cmd('drawShape', {
    label: '&Shape',
    icon: 'autoshapes',
    enabled: mayEdit,
    // The menu passes the name of a shape as the argument; anything that is not a string gives a
    // rectangle.
    run: (geom) => editor.setTool({ kind: 'shape', geom: typeof geom === 'string' ? geom : 'rect' }),
  });

  /* ----------------------------------------------------------------- order */

  const some = () => mayEdit() && objects.ids.size > 0;
  type Change = (list: readonly DrawingObject[], ids: ReadonlySet<string>) => readonly DrawingObject[];
  // Makes a command from a function that maps the list and the selected ids to a new list. Without
  // a condition of its own it needs just one selected object.
  function arrange(id: string, label: string, icon: string, change: Change, enabled: () => boolean = some): void {
    const run = () => {
      // Text editing ends before the list and the ids are read, so the change builds on the state
      // that this leaves behind.
      editor.endText();
      // The label loses its access key mark: "Bring to &Front" is committed as "Bring to Front".
      objects.commit(label.replace('&', ''), change(editor.list, objects.ids));
    };
    cmd(id, { label, icon, enabled, run });
  }

  cmd('group', {
    label: '&Group',
    icon: 'group',
    key: 'Ctrl+G',
    enabled: () => some() && canGroup(editor.list, objects.ids),
    run: () => {
      const grouped = groupObjects(editor.list, objects.ids, 'Group');
      // The commit comes before the selection, because the new group's id is not in the editor's
      // list until then.
      objects.commit('Group', grouped.objects);
      objects.select([grouped.id]);
    },
  });
  cmd('ungroup', {
    label: '&Ungroup',
    icon: 'ungroup',
    key: 'Ctrl+Shift+G',
    enabled: () => some() && objects.selection.some(({ kind }) => kind === 'group'),
    run: () => {
      const freed = ungroupObjects(editor.list, objects.ids);
      objects.commit('Ungroup', freed.objects);
      // The freed objects become the selection, so the next command reaches them all without
      // selecting them again.
      objects.select(freed.ids);
    },
  });
  const order = (id: string, label: string, icon: string, way: Order) =>
    arrange(id, label, icon, (list, ids) => orderObjects(list, ids, way));
  order('bringToFront', 'Bring to &Front', 'bringFront', 'front');
  order('sendToBack', 'Send to &Back', 'sendBack', 'back');
  order('bringForward', 'Bring For&ward', 'bringForward', 'forward');
  order('sendBackward', 'Send Bac&kward', 'sendBackward', 'backward');
  // The rectangle of the whole slide goes along as well, with the deck's size read at each run.
  const align = (id: string, label: string, icon: string, way: Alignment) =>
    arrange(id, label, icon, (list, ids) => alignObjects(list, ids, way, { x: 0, y: 0, ...presentation.deck.size }));
  align('objectsLeft', 'Align &Left', 'alignL', 'left');
  align('objectsCenter', 'Align &Center', 'alignC', 'center');
  align('objectsRight', 'Align &Right', 'alignR', 'right');
  align('objectsTop', 'Align &Top', 'alignT', 'top');
  align('objectsMiddle', 'Align &Middle', 'alignM', 'middle');
  align('objectsBottom', 'Align &Bottom', 'alignB', 'bottom');
  // Takes at least three objects, since two have a single gap between them and nothing to even it
  // out with.
  const several = () => some() && objects.ids.size > 2;
  arrange(
    'distributeAcross',
    'Distribute &Horizontally',
    'columns',
    (l, ids) => distributeObjects(l, ids, 'across'),
    several,
  );
  arrange('distributeDown', 'Distribute &Vertically', 'rows', (l, ids) => distributeObjects(l, ids, 'down'), several);
  // One object that can turn is enough to enable these commands, yet the whole selection is handed
  // over.
  const turns = () => some() && objects.selection.some(canTurn);
  arrange('rotateLeft', 'Rotate &Left 90°', 'rotateL', (list, ids) => turnObjects(list, ids, -90), turns);
  arrange('rotateRight', 'Rotate &Right 90°', 'rotateR', (list, ids) => turnObjects(list, ids, 90), turns);
  arrange('flipAcross', 'Flip &Horizontal', '', (list, ids) => flipObjects(list, ids, 'across'), turns);
  arrange('flipDown', 'Flip &Vertical', '', (list, ids) => flipObjects(list, ids, 'down'), turns);

  /* ----------------------------------------------------------------- looks */

  const last: Record<'fill' | 'line', Color | null> = {
    fill: { c: '#4472C4', a: 1, ref: { scheme: 'accent1' } },
    line: { c: '#000000', a: 1, ref: { scheme: 'tx1' } },
  };
  // Fill and line differ in what they suit: a connector can have a line but no fill, while shapes
  // and pictures can have both.
  const filled = ({ kind }: DrawingObject) => kind === 'shape' || kind === 'picture';
  const lined = (object: DrawingObject) => filled(object) || object.kind === 'connector';

  // Makes the colour command for one part, which decides the test for objects, the remembered
  // colour and the change. The remembered colour lives in last, so the fill and the line each keep
  // their own until the next pick.
  function paint(id: string, label: string, icon: string, part: 'fill' | 'line'): void {
    const canHave = part === 'fill' ? filled : lined;
    const apply = (color: Color | null) => {
      const change = (object: DrawingObject): DrawingObject => {
        // A mixed selection is allowed, so objects that cannot have this part pass through
        // unchanged. With a picture and a connector selected, a fill reaches only the picture.
        if (!canHave(object)) return object;
        // A line is worked out from the object and its surroundings, whereas a fill is replaced as
        // a whole. No colour gives a fill of type none.
        if (part === 'line')
          return edited<DrawingObject>(object, { line: lineOf(object, editor.view.surroundings, color) });
        return edited<DrawingObject>(object, { fill: color ? { t: 'solid', ...color } : { t: 'none' } });
      };
      objects.commit(label.replace('&', ''), changeObjects(editor.list, objects.ids, change));
    };
    cmd(id, {
      label,
      icon,
      enabled: () => some() && objects.selection.some(canHave),
      swatch: () => last[part]?.c,
      // A button applies the last colour; the arrow beside it and menus let the user choose.
      run: (anchor, context) => {
        if (context instanceof MouseEvent) {
          apply(last[part]);
          return;
        }
        // Without an element to open beside, the menu gets a place worked out from the context and
        // the scroller.
        const place = anchor instanceof HTMLElement ? anchor : anchorFor(context, editor.scroller);
        colorMenu(place, { mode: part, grid: true }, (pick) => {
          // Remembered before it is applied, so the swatch and the next click on the button use it
          // too. A pick without a colour is kept as null, and the button then repeats that.
          last[part] = colorFrom(pick);
          apply(last[part]);
        });
      },
    });
  }
  paint('shapeFill', 'Shape &Fill', 'fillColor', 'fill');
  paint('shapeLine', 'Shape &Outline', 'lineColor', 'line');

  cmd('formatObject', {
    label: 'F&ormat Object...',
    icon: 'options',
    enabled: some,
    run: () => formatObjects(editor),
  });
  cmd('cropPicture', {
    label: '&Crop',
    icon: 'crop',
    // Needs exactly one selected object, so even two pictures disable it.
    enabled: () => some() && objects.ids.size === 1 && objects.selection[0]?.kind === 'picture',
    checked: () => objects.cutting,
    run: () => objects.startCutting(),
  });
}
