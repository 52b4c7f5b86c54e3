/*
 * Shows one dialog for the look, place and description of the selected objects, and works out a
 * line in a new colour for other code. The first object fills the controls, while OK applies what
 * was touched to every selected object in one commit. To tell touched from untouched, look fields
 * are asked what was chosen, number fields add their names to a shared set, and the description is
 * compared with its old text.
 */
import { h } from '../../suite/core/dom.ts';
import { canTurn } from '../../suite/drawing/edit/arrange.ts';
import { changeObjects, movedTo } from '../../suite/drawing/edit/records.ts';
import type { Color, DrawingObject, Line } from '../../suite/drawing/model.ts';
import { lookOf } from '../../suite/drawing/paint/look.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import { placementOf } from '../../suite/drawing/placement.ts';
import { edited } from '../../suite/source/origins.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, spin, tabs } from '../../suite/ui/fields.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import { fillField, lineField, shadowField } from './look-fields.ts';

/** An object's look as it shows, wherever it comes from. */
function shownLook(object: DrawingObject | undefined, around: Surroundings) {
  if (object?.kind === 'shape' || object?.kind === 'picture') return lookOf(object, around);
  if (object?.kind !== 'connector') return {};
  // The connector's own values come first, then its style's. The defaults step in only for
  // undefined, so a shadow set to null, as the dialog does for "none", stays off instead of
  // falling back to the style.
  const { line = object.style?.line, shadow = object.style?.shadow } = object;
  return { line, shadow };
}

/** An object's line in another colour. */
export function lineOf(object: DrawingObject, around: Surroundings, color: Color | null): Line {
  const { line } = shownLook(object, around);
  // A width of 0 counts as missing here and becomes 1, so that a newly coloured line can be seen.
  const w = line?.w || 1;
  if (!color) return { t: 'none', w };
  // The old theme reference is dropped because the new colour may not bring its own, and the line
  // would then still point at the old one. A line that was absent starts out solid, with the width
  // from above.
  const { ref: _, ...old } = line && line.t !== 'none' ? line : { ref: undefined, w, dash: 'solid' };
  return { ...old, ...color };
}

/** Fill, line, shadow, size and description of what is selected. What isn't touched stays as it is with each object. */
export function formatObjects(editor: SlideEditor): void {
  editor.endText();
  const { objects, view } = editor;
  const { selection } = objects;
  const [first] = selection;
  if (!first) return;
  const look = shownLook(first, view.surroundings);
  const isFilled = selection.some(({ kind }) => kind === 'shape' || kind === 'picture');
  const isLined = isFilled || selection.some(({ kind }) => kind === 'connector');
  const fill = fillField(look.fill);
  const line = lineField(
    look.line,
    selection.some(({ kind }) => kind === 'connector'),
  );
  const shadow = shadowField(look.shadow);

  // Names of the number fields that were changed. Only these are written, so several objects can
  // share one new value and keep the rest.
  const touched = new Set<string>();
  const length = (name: 'x' | 'y' | 'w' | 'h' | 'rot', unit: string, min: number) =>
    spin({ value: first[name] ?? 0, min, max: 5000, dec: 1, unit, onChange: () => touched.add(name) });
  const place = {
    x: length('x', ' pt', -5000),
    y: length('y', ' pt', -5000),
    w: length('w', ' pt', 0),
    h: length('h', ' pt', 0),
    rot: length('rot', '°', -360),
  };
  // Taken once, from the first object. At 200 by 100 it is 0.5: a width of 300 gives a height of
  // 150, and a height of 50 gives a width of 100. Zero stands for an object without width and
  // switches the lock off, which also avoids dividing by zero.
  const ratio = first.w > 0 ? first.h / first.w : 0;
  const keeps = check('&Lock aspect ratio', first.kind === 'picture');
  place.w.input.addEventListener('change', () => {
    if (!keeps.input.checked || !ratio) return;
    place.h.set(place.w.get() * ratio);
    // The side that follows has to be marked as well, or only the typed one would be applied.
    touched.add('h');
  });
  place.h.input.addEventListener('change', () => {
    if (!keeps.input.checked || !ratio) return;
    place.w.set(place.h.get() / ratio);
    touched.add('w');
  });
  const alt = h('textarea', { rows: 3, class: 'wide', id: 'alt-text' }, '');
  alt.value = first.alt ?? '';

  // Runs once for each selected object and leaves out what its kind can't have: a fill goes only
  // to shapes and pictures, a line or shadow also to connectors.
  function changed(object: DrawingObject): DrawingObject {
    const [newFill, newLine, newShadow] = [fill.chosen(), line.chosen(), shadow.chosen()];
    const isPainted = object.kind === 'shape' || object.kind === 'picture';
    const looks = {
      ...(newFill && isPainted && { fill: newFill }),
      ...(newLine && (isPainted || object.kind === 'connector') && { line: newLine }),
      ...(newShadow &&
        (isPainted || object.kind === 'connector') && { shadow: 'none' in newShadow ? null : newShadow }),
      ...(alt.value !== (first?.alt ?? '') && { alt: alt.value }),
    };
    // An object without a new look is passed on as it is, not recorded as edited.
    const painted = Object.keys(looks).length > 0 ? edited<DrawingObject>(object, looks) : object;
    if (touched.size === 0) return painted;
    // Rotation is left out for objects that can't turn, even if the first one can.
    const values = Object.entries(place).filter(([name]) => touched.has(name) && (name !== 'rot' || canTurn(object)));
    const moved = Object.fromEntries(values.map(([name, control]) => [name, control.get()]));
    // Touched values go over the object's own placement. If only the left position was set to 50,
    // all selected objects move there, and each keeps its own top and size.
    return movedTo(painted, { ...placementOf(painted), ...moved });
  }
  const apply = () => objects.commit('Format Object', changeObjects(editor.list, objects.ids, changed));

  // The pages depend on the whole selection, so a fill page appears as soon as one object can be
  // filled. The rotation field goes by the first object alone.
  const pages = [
    ...(isFilled ? [{ label: '&Fill', body: fill.element }] : []),
    ...(isLined
      ? [
          { label: '&Line|look', body: line.element },
          { label: '&Shadow', body: shadow.element },
        ]
      : []),
    {
      label: 'Si&ze and Position',
      body: h(
        'div',
        null,
        field('&Width:', place.w),
        field('&Height:', place.h),
        keeps,
        field('From the l&eft:', place.x),
        field('From the &top:', place.y),
        ...(canTurn(first) ? [field('&Rotation:', place.rot)] : []),
      ),
    },
    { label: '&Description', body: h('div', null, field('For people who can’t see it:', alt)) },
  ];
  dialog({
    title: 'Format Object',
    width: 440,
    body: tabs(pages),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}
