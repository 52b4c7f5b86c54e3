/*
 * Registers the commands that draw, wrap, turn, crop, resize, colour and describe objects, and
 * builds the menus and dialogs they open. The commands ask the editor and the object layer for
 * their state each time they are checked or run, so nothing here keeps a copy of the selection.
 * Changes to an object's properties go through objects.edit, which gets a label and a function
 * from the old object to the new one.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import type { Fill, Line, Shape } from '../../suite/drawing/model.ts';
import { MENU } from '../../suite/drawing/geometry/menu.ts';
import { getPreset } from '../../suite/drawing/geometry/presets.ts';
import { edited } from '../../suite/source/origins.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { Editor } from '../edit/editor.ts';
import type { ObjectLayer, Wrapping } from '../edit/objects.ts';
import { lengthField } from './lengths.ts';
import { anchorOf } from './text-commands.ts';

const WRAPPINGS: readonly (readonly [wrapping: Wrapping, label: string])[] = [
  ['inline', '&In Line with Text'],
  ['square', '&Square'],
  ['topBottom', '&Top and Bottom'],
  ['behind', '&Behind Text'],
  ['front', 'In Fro&nt of Text'],
];

/**
 * Each row holds the command id, the menu label, the tool handed to objects.draw and the icon.
 */
const DRAWN = [
  ['insertLine', '&Line', { kind: 'line', geom: 'line' }, 'line'],
  ['insertArrow', '&Arrow', { kind: 'line', geom: 'straightArrowConnector1' }, 'arrowTool'],
  ['insertRect', '&Rectangle', { kind: 'shape', geom: 'rect' }, 'rect'],
  ['insertEllipse', '&Oval', { kind: 'shape', geom: 'ellipse' }, 'oval'],
  ['insertTextBox', 'Te&xt Box', { kind: 'textBox' }, 'textbox'],
] as const;

export const wrapEntries = (objects: ObjectLayer): MenuEntry[] =>
  WRAPPINGS.map(([wrapping, label]) => ({
    label,
    radio: true,
    // Asked through a function, so the mark follows the wrapping at that moment and not the one
    // when the entries were built.
    checked: () => objects.wrapping === wrapping,
    run: () => objects.wrap(wrapping),
  }));

export function addObjectCommands(editor: Editor, objects: ObjectLayer): void {
  const mayEdit = () => !editor.readOnly;
  // The base condition for commands on any kind of object: the document is editable and something
  // is selected. isPicture and isShape narrow it to one kind.
  const hasObject = () => mayEdit() && objects.selected !== undefined;
  const isPicture = () => mayEdit() && objects.selected?.object.kind === 'picture';
  const isShape = () => mayEdit() && objects.selected?.object.kind === 'shape';
  for (const [id, label, tool, icon] of DRAWN) {
    cmd(id, { label, icon, enabled: mayEdit, run: () => objects.draw(tool) });
  }
  cmd('insertShape', {
    label: '&Shapes',
    icon: 'autoshapes',
    enabled: mayEdit,
    run: (_, context) => openMenu(shapeEntries(objects), anchorOf(context)),
  });
  cmd('insertChart', {
    label: 'C&hart...',
    icon: 'chart',
    // Needs a selection in the editor as well, which the drawing commands above don't ask for.
    enabled: () => mayEdit() && editor.selection !== null,
    run: () => objects.editChart(),
  });
  cmd('editChart', {
    label: '&Edit Chart...',
    icon: 'chart',
    enabled: () => mayEdit() && objects.selected?.object.kind === 'chart',
    // The kind is tested again because the test in enabled doesn't narrow the type here. It also
    // keeps this from calling editChart without an object, which is how insertChart calls it.
    run: () => objects.selected?.object.kind === 'chart' && objects.editChart(objects.selected.object),
  });
  cmd('textWrapping', {
    label: 'Text &Wrapping',
    icon: 'textWrap',
    enabled: hasObject,
    run: (_, context) => openMenu(wrapEntries(objects), anchorOf(context)),
  });
  cmd('rotateLeft', { label: 'Rotate &Left', icon: 'rotateL', enabled: hasObject, run: () => objects.turn(-90) });
  cmd('rotateRight', { label: 'Rotate &Right', icon: 'rotateR', enabled: hasObject, run: () => objects.turn(90) });
  cmd('cropPicture', { label: '&Crop', icon: 'crop', enabled: isPicture, run: () => objects.crop() });
  cmd('objectSize', { label: 'Si&ze...', enabled: hasObject, run: () => openSize(objects) });
  cmd('altText', {
    label: '&Alternative Text...',
    enabled: hasObject,
    run: async () => {
      const text = await prompt(
        'Description for people who can’t see it:',
        objects.selected?.object.alt ?? '',
        'Alternative Text',
      );
      // Only null leaves the object alone. An empty answer is still stored, so a description can
      // be cleared.
      if (text !== null) objects.edit('Alternative Text', (object) => edited(object, { alt: text }));
    },
  });
  // Fill and outline share one colour menu. The mode picks the icon and decides which of the two
  // properties is replaced at the end.
  const paint = (id: string, label: string, mode: 'fill' | 'line') =>
    cmd(id, {
      label,
      icon: mode === 'fill' ? 'fillColor' : 'lineColor',
      enabled: isShape,
      run: (_, context) =>
        colorMenu(anchorOf(context), { mode, scheme: false }, (pick) => {
          // Any pick that isn't a string counts as no colour, which becomes a fill or line of type
          // none below.
          const color = typeof pick === 'string' ? pick : null;
          objects.edit(label.replace('&', ''), (object) => {
            // Needed because edit's callback takes objects of every kind, and only shapes have the
            // fill and line set here.
            if (object.kind !== 'shape') return object;
            const fill: Fill = color ? { t: 'solid', c: color, a: 1 } : { t: 'none' };
            const old = object.line;
            // A missing or zero width becomes 1, so that choosing a colour gives a line with some
            // width. The width is also kept on a line of type none: an outline 3 wide that is
            // removed and then coloured again is still 3 wide, though its dash falls back to
            // solid.
            const width = old?.w || 1;
            const line: Line = color
              ? { c: color, a: 1, w: width, dash: old && !old.t ? old.dash : 'solid' }
              : { t: 'none', w: width };
            return edited<Shape>(object, mode === 'fill' ? { fill } : { line });
          });
        }),
    });
  paint('shapeFill', 'Shape &Fill', 'fill');
  paint('shapeLine', 'Shape &Outline', 'line');
}

/**
 * Strings stand for registered commands and '-' for a separator. The remaining entries are
 * submenus, one for each preset category but Action Buttons, and picking a preset starts drawing
 * it.
 */
function shapeEntries(objects: ObjectLayer): MenuEntry[] {
  return [
    'insertLine',
    'insertArrow',
    '-',
    ...Object.entries(MENU)
      .filter(([category]) => category !== 'Action Buttons')
      .map(([category, names]) => ({
        label: category,
        sub: names.map((geom) => ({ label: getPreset(geom).label, run: () => objects.draw({ kind: 'shape', geom }) })),
      })),
  ];
}

function openSize(objects: ObjectLayer): void {
  const object = objects.selected?.object;
  if (!object) return;
  // Taken once from the object's size at opening, so repeated changes don't pile up rounding
  // errors. An object 200 wide and 100 high gives 0.5, and a new width of 300 then makes the
  // height 150.
  const ratio = object.h / object.w;
  const width = lengthField(object.w, { min: 1 });
  const height = lengthField(object.h, { min: 1 });
  // The lock starts switched on for pictures and off for other objects.
  const keeps = check('&Lock aspect ratio', object.kind === 'picture');
  width.input.addEventListener('change', () => {
    // Both fields show the same unit, so the ratio applies to the shown numbers without going
    // through points.
    if (keeps.input.checked) height.set(width.get() * ratio);
  });
  height.input.addEventListener('change', () => {
    if (keeps.input.checked) width.set(height.get() / ratio);
  });
  // Reads the fields only when OK is clicked, so Cancel leaves the object as it was. Both sides go
  // into one edit, converted back to points.
  const apply = () => objects.edit('Size', (old) => edited(old, { w: width.points(), h: height.points() }));
  dialog({
    title: 'Size',
    body: h('div', null, field('&Width:', width), field('&Height:', height), keeps),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}
