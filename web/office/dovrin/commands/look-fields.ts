/*
 * Builds the form rows for a fill, a line and a shadow, each with a function that reads its
 * controls. The controls start from the given value or from defaults, and a flag shared by the
 * controls of one field turns true at the first change. Until then the result is null, so a caller
 * can tell an untouched field from one that was set to nothing. After that, the value is put
 * together afresh from the controls at each call.
 */
import { h } from '../../suite/core/dom.ts';
import { PATTERN_NAMES } from '../../suite/drawing/geometry/patterns.ts';
import type { Color, Fill, Line, LineEnd, Shadow } from '../../suite/drawing/model.ts';
import { media } from '../../suite/files/media.ts';
import { pickFiles } from '../../suite/files/pick.ts';
import { t } from '../../suite/page/i18n.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { button, check, field, select, spin } from '../../suite/ui/fields.ts';
import { colorFrom, themed } from './colors.ts';

/** Fields for what fills an area, for its edge and its shadow. Each tells its value, and null while nobody touched it. */
export interface LookField<T> {
  element: HTMLElement;
  chosen: () => T | null;
}

interface ColorField {
  element: HTMLButtonElement;
  get: () => Color;
}

/** A button in a colour, as the theme that shows has it. */
function colorField(label: string, start: Color, onChange: () => void): ColorField {
  // The theme's colour goes into c for display, while the rest of the start value, such as its
  // reference, stays.
  let color = { ...start, c: themed(start) };
  const element = button('', () =>
    colorMenu(element, { mode: 'plain' }, (pick) => {
      const picked = colorFrom(pick);
      // A pick that yields no colour changes nothing and does not count as a touch.
      if (!picked) return;
      // The new colour takes over the opacity the field had before.
      color = { ...picked, a: color.a };
      show();
      onChange();
    }),
  );
  const show = () => (element.style.background = color.c);
  element.className = 'color-field';
  element.ariaLabel = t(label);
  show();
  return { element, get: () => color };
}

/**
 * Shows an opacity as its transparency: 0.4 reads 60%. The fields turn it back with 1 - get() /
 * 100.
 */
const percent = (value: number, onChange: () => void) =>
  spin({ value: Math.round((1 - value) * 100), min: 0, max: 100, dec: 0, unit: '%', onChange });

const FILLS = [
  ['none', 'No fill'],
  ['solid', 'One color'],
  ['grad', 'Gradient'],
  ['patt', 'Pattern'],
  ['img', 'Picture'],
] as const;
const GRADIENTS = [
  [90, 'From top to bottom'],
  [0, 'From left to right'],
  [45, 'From the top left corner'],
  [135, 'From the top right corner'],
  ['circle', 'From the middle'],
] as const;

const BLUE: Color = { c: '#4472C4', a: 1, ref: { scheme: 'accent1' } };
const WHITE: Color = { c: '#FFFFFF', a: 1, ref: { scheme: 'bg1' } };

export function fillField(start: Fill | undefined): LookField<Fill> {
  let isTouched = false;
  // Every change also shows and hides rows again, since another kind of fill needs other controls.
  const touch = () => {
    isTouched = true;
    show();
  };
  const [first, last] = start?.t === 'grad' ? [start.stops[0], start.stops.at(-1)] : [];
  // The first colour is taken from the old fill where it has one, so it survives a switch to
  // another kind: a pattern gives its foreground, a gradient its first stop. Without a fill, or
  // with a picture, it is blue.
  const main: Color =
    start?.t === 'solid'
      ? start
      : start?.t === 'patt'
        ? { c: start.fg, a: 1, ...(start.fgRef && { ref: start.fgRef }) }
        : (first ?? BLUE);
  // Starts so that it stands out from the first colour: blue if that one refers to a background of
  // the scheme, otherwise white.
  const other: Color =
    start?.t === 'patt'
      ? { c: start.bg, a: 1, ...(start.bgRef && { ref: start.bgRef }) }
      : (last ?? (main.ref?.scheme.startsWith('bg') ? BLUE : WHITE));
  const kind = select(FILLS, start?.t ?? 'none', touch, { 'aria-label': 'Fill' });
  const [color, second] = [colorField('Color', main, touch), colorField('Second color', other, touch)];
  // A picture has an opacity of its own; the other kinds start with that of the first colour.
  const clear = percent(start?.t === 'img' ? start.a : main.a, touch);
  const way = select(GRADIENTS, start?.t === 'grad' && start.path === 'lin' ? Math.round(start.ang) : 90, touch);
  // Any path that is not linear is shown as the one round entry, whatever its angle.
  if (start?.t === 'grad' && start.path !== 'lin') way.value = 'circle';
  const pattern = select(Object.entries(PATTERN_NAMES), start?.t === 'patt' ? start.prst : 'pct50', touch);
  let picture = start?.t === 'img' ? start.media : '';
  const tiles = check('&Tile', start?.t === 'img' && start.tile, touch);
  const sample = h('span', { class: 'picture-sample' });
  const choose = button('Choose &Picture...', async () => {
    const [file] = await pickFiles('image/*');
    // Without a file the former picture stays, and the field does not count as touched.
    if (!file) return;
    picture = media.add(file, file.name);
    touch();
  });
  const rows = {
    color: field('&Color:', color.element),
    second: field('&Second color:', second.element),
    way: field('&Direction:', way),
    pattern: field('&Pattern:', pattern),
    picture: h('div', { class: 'field' }, choose, sample, tiles),
    clear: field('Tra&nsparency:', clear),
  };
  // The rows that each kind of fill needs. A pattern shows no transparency because its value
  // carries no opacity.
  const SHOWN: Record<string, (keyof typeof rows)[]> = {
    none: [],
    solid: ['color', 'clear'],
    grad: ['color', 'second', 'way', 'clear'],
    patt: ['color', 'second', 'pattern'],
    img: ['picture', 'clear'],
  };
  function show(): void {
    for (const [name, row] of Object.entries(rows)) {
      row.hidden = !SHOWN[kind.value]?.includes(name as keyof typeof rows);
    }
    sample.style.backgroundImage = picture && `url(${media.url(picture)})`;
  }
  // Called directly and not through touch, so the rows fit the start value while the field still
  // counts as untouched.
  show();

  function value(): Fill {
    // One control sets the opacity of both colours and overrides what the buttons hold: 25% gives
    // 0.75 for each.
    const a = 1 - clear.get() / 100;
    const [from, to] = [
      { ...color.get(), a },
      { ...second.get(), a },
    ];
    switch (kind.value) {
      case 'solid':
        return { t: 'solid', ...from };
      case 'grad': {
        // A round gradient has no direction, so its angle is stored as 0. Otherwise the chosen
        // text becomes a number, "45" turning into 45.
        const isRound = way.value === 'circle';
        const stops = [
          { ...from, p: 0 },
          { ...to, p: 1 },
        ];
        return { t: 'grad', stops, ang: isRound ? 0 : Number(way.value), path: isRound ? 'circle' : 'lin' };
      }
      case 'patt': {
        const refs = { ...(from.ref && { fgRef: from.ref }), ...(to.ref && { bgRef: to.ref }) };
        return { t: 'patt', prst: pattern.value, fg: from.c, bg: to.c, ...refs };
      }
      case 'img':
        // Choosing the kind without choosing a picture comes out as no fill.
        return picture ? { t: 'img', media: picture, tile: tiles.input.checked, a } : { t: 'none' };
      default:
        return { t: 'none' };
    }
  }
  const element = h('div', null, field('&Fill:', kind), ...Object.values(rows));
  return { element, chosen: () => (isTouched ? value() : null) };
}

const DASHES = [
  ['none', 'No line'],
  ['solid', 'Solid'],
  ['sysDot', 'Dots'],
  ['sysDash', 'Short dashes'],
  ['dash', 'Dashes'],
  ['lgDash', 'Long dashes'],
  ['dashDot', 'Dashes and dots'],
] as const;
const ENDS = [
  ['none', 'None'],
  ['triangle', 'Triangle'],
  ['arrow', 'Open arrow'],
  ['stealth', 'Pointed arrow'],
  ['diamond', 'Diamond'],
  ['oval', 'Dot'],
] as const;

export function lineField(start: Line | undefined, hasEnds: boolean): LookField<Line> {
  let isTouched = false;
  const touch = () => (isTouched = true);
  // A line of type none is treated as absent, except that its width still fills the width control.
  const old = start && start.t !== 'none' ? start : null;
  const dash = select(DASHES, old ? old.dash : 'none', touch);
  const main: Color = old ? { c: old.c, a: old.a ?? 1, ...(old.ref && { ref: old.ref }) } : { c: '#000000', a: 1 };
  // Picking a colour for a line that is not drawn also makes it solid, because value drops the
  // colour while the style is none.
  const pick = () => {
    if (dash.value === 'none') dash.value = 'solid';
    touch();
  };
  const color = colorField('Line color', main, pick);
  // A missing width or one of 0 starts at 1 pt, as 0 lies below the smallest width allowed here.
  const width = spin({ value: start?.w || 1, min: 0.25, max: 100, step: 0.25, unit: ' pt', onChange: touch });
  const end = (which: LineEnd | undefined) => select(ENDS, which?.type ?? 'none', touch);
  const [head, tail] = [end(old?.head), end(old?.tail)];
  // An end that was there keeps its size and changes only its type; a new one gets medium width
  // and length.
  const endFrom = (type: string, before: LineEnd | undefined): LineEnd | undefined =>
    type === 'none' ? undefined : { w: 'med', len: 'med', ...before, type };

  function value(): Line {
    const w = width.get();
    if (dash.value === 'none') return { t: 'none', w };
    // Takes out the parts that are decided anew below. Left in rest, a removed end or an outdated
    // colour reference would slip back into the result.
    const { head: _, tail: __, ref: ___, dashes, ...rest } = old ?? { dash: '', c: '', w };
    const [from, to] = [endFrom(head.value, old?.head), endFrom(tail.value, old?.tail)];
    const { c, a, ref } = color.get();
    // Exact dash lengths belong to the old style, so they survive only while that style stays
    // chosen.
    const isSame = dash.value === old?.dash;
    return {
      ...rest,
      ...(isSame && dashes && { dashes }),
      c,
      a,
      ...(ref && { ref }),
      w,
      dash: dash.value,
      ...(from && { head: from }),
      ...(to && { tail: to }),
    };
  }
  // Without these rows the two selects still exist, and value reads the old ends from them.
  const ends = hasEnds ? [field('&Begins with:', head), field('&Ends with:', tail)] : [];
  const rows = [field('&Line:', dash), field('&Color:', color.element), field('&Width:', width), ...ends];
  return { element: h('div', null, ...rows), chosen: () => (isTouched ? value() : null) };
}

/**
 * Differs from null on purpose: null means untouched, this means that the shadow was switched off.
 */
const NO_SHADOW = { none: true } as const;

export function shadowField(start: Shadow | null | undefined): LookField<Shadow | typeof NO_SHADOW> {
  let isTouched = false;
  const touch = () => (isTouched = true);
  const { dx = 3, dy = 3, blur = 4 } = start ?? {};
  const has = check('Sh&adow', !!start, touch);
  // Changing a detail also ticks the box, because value ignores the details while it is clear.
  const on = () => {
    has.input.checked = true;
    touch();
  };
  const color = colorField('Shadow color', start ?? { c: '#000000', a: 0.4 }, on);
  const clear = percent(start?.a ?? 0.4, on);
  // Offsets may be negative, which moves the shadow left or up, but blur starts at 0.
  const length = (value: number, min = -100) => spin({ value, min, max: 100, unit: ' pt', onChange: on });
  const [x, y, soft] = [length(dx), length(dy), length(blur, 0)];
  const rows = [
    has,
    field('&Color:', color.element),
    field('Tra&nsparency:', clear),
    field('To the &right:', x),
    field('&Down:', y),
    field('&Blur:', soft),
  ];
  const value = () => {
    if (!has.input.checked) return NO_SHADOW;
    // The percentage overrides the opacity that comes with the colour: 60% gives 0.4.
    return { ...color.get(), a: 1 - clear.get() / 100, dx: x.get(), dy: y.get(), blur: soft.get() };
  };
  return { element: h('div', null, ...rows), chosen: () => (isTouched ? value() : null) };
}
