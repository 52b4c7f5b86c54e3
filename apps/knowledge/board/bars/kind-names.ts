/*
 * Pairs each shape and line id with its translated label, in the order of the tables that they
 * come from.
 */
import { LINE_MENU } from '../../../../src/common/board/geometry/lines.ts';
import { GEO_SHAPES } from '../../../../src/common/board/model/frame-shapes.ts';
import type { Tr } from '../../texts/dictionary.ts';

export const shapeKinds = (tr: Tr) => GEO_SHAPES.map(({ id }) => ({ id, label: tr(`canvasShape_${id}`) }));
export const lineKinds = (tr: Tr) => LINE_MENU.map(({ id }) => ({ id, label: tr(`canvasLine_${id}`) }));
