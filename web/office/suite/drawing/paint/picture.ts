/*
 * Paints a picture as an SVG made of three layers: a fill behind, the image clipped to the outline
 * in the middle, and the border on top. Colour changes become an SVG filter, which sits in the
 * same SVG as the clip path and is referred to by id. Media that is not at hand is replaced by a
 * rectangle of the same size, which takes the same clip and filter.
 */
import { uid } from '../../core/data.ts';
import { s } from '../../core/dom.ts';
import { media } from '../../files/media.ts';
import { parts } from '../geometry/geometry.ts';
import type { Picture, PictureEffect } from '../model.ts';
import { canvas, drawn, inPixels, lineInPixels, shadowFilter } from './figure.ts';
import { lookOf } from './look.ts';
import { mediaImage } from './media-image.ts';
import type { Surroundings } from './surroundings.ts';

const NOT_CUT = { l: 0, t: 0, r: 0, b: 0 };

/** Brightness adds, which CSS can only do by a filter of its own; contrast turns about the middle grey. */
function colorFilter({ gray, threshold, bright = 0, contrast = 0 }: PictureEffect): SVGFilterElement | null {
  // Contrast 0.5 gives slope 2 and, further down, intercept -0.5, so 0.5 stays 0.5 while 0.75
  // becomes 1. Contrast -0.5 gives slope 0.5 and intercept 0.25. The floor of 0.01 keeps full
  // contrast from dividing by zero.
  const slope = contrast >= 0 ? 1 / Math.max(0.01, 1 - contrast) : 1 + contrast;
  const steps: SVGElement[] = [];
  // A threshold needs grey first: with equal channels all three flip together, giving black or
  // white and not mixed colours.
  if (gray || threshold !== undefined) steps.push(s('feColorMatrix', { type: 'saturate', values: 0 }));
  const transfer = (attributes: Record<string, string | number>) =>
    s('feComponentTransfer', null, s('feFuncR', attributes), s('feFuncG', attributes), s('feFuncB', attributes));
  // So steep a slope leaves hardly any values between 0 and 1; the filter clamps the rest. With
  // threshold 0.5, an input of 0.5 gives 0 and 0.51 already gives 1.
  if (threshold !== undefined) steps.push(transfer({ type: 'linear', slope: 255, intercept: -255 * threshold }));
  if (bright || contrast) steps.push(transfer({ type: 'linear', slope, intercept: 0.5 - slope * 0.5 + bright }));
  // Filters compute in linear light by default, which would move the middle grey that the contrast
  // turns about.
  return steps.length > 0 ? s('filter', { id: uid('f'), 'color-interpolation-filters': 'sRGB' }, ...steps) : null;
}

function image(picture: Picture): SVGImageElement {
  const { w, h, crop = NOT_CUT, effect } = picture;
  // The whole image is scaled up so that its uncropped part fills the frame. With w 100 and l and
  // r both 0.25, the width is 200 and x is -50, so the middle half shows. The floor guards against
  // a crop that leaves nothing.
  const [width, height] = [w / Math.max(0.001, 1 - crop.l - crop.r), h / Math.max(0.001, 1 - crop.t - crop.b)];
  const element = mediaImage(picture.media, {
    x: -crop.l * width,
    y: -crop.t * height,
    width,
    height,
    style: 'image-orientation: none',
    opacity: picture.a,
  });
  // The image is returned at once with its original media; the transparent copy replaces the href
  // later, if there is one.
  if (effect?.clear) {
    void media
      .withTransparent(picture.media, effect.clear)
      .then((copy) => copy && element.setAttribute('href', media.url(copy)));
  }
  return element;
}

/** A picture, cut to its geometry. */
export function pictureFigure(object: Picture, around: Surroundings): SVGSVGElement {
  const { fill, line, shadow } = lookOf(object, around);
  const picture = inPixels(object);
  const id = uid('f');
  const outlines = parts(picture, picture.w, picture.h);
  const clip = s(
    'clipPath',
    { id },
    ...outlines.filter((part) => part.fill !== 'none').map(({ d }) => s('path', { d })),
  );
  const filter = picture.effect && colorFilter(picture.effect);
  const shown = media.has(picture.media)
    ? image(picture)
    : s('rect', { class: 'drawn-missing', width: picture.w, height: picture.h });
  if (filter) shown.setAttribute('filter', `url(#${filter.id})`);

  const still = { ...around, still: true };
  const ground = drawn(picture, { fill }, still);
  const edge = drawn(picture, { line: lineInPixels(line) }, still);
  // The border stays outside the clipped group, as the clip would cut off the half of the line
  // that lies beyond the outline.
  const content = [...ground.content, s('g', { 'clip-path': `url(#${id})` }, shown), ...edge.content];
  const svg = canvas(picture, [clip, ...(filter ? [filter] : []), ...ground.defs, ...edge.defs], content);
  svg.style.filter = shadowFilter(shadow, around);
  return svg;
}
