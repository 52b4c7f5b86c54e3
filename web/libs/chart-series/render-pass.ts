import type { CustomSeriesRenderItemAPI as Api, CustomSeriesRenderItemParams as Params } from 'echarts';

/** Computes something for the first item of a render pass, and hands the same to the others. */
export function oncePerPass<T>(params: Params, compute: () => T): T {
  params.context.shared ??= compute();
  return params.context.shared as T;
}

/** The series' settings, as the app wrote them. */
export function payloadOf<Payload>(params: Params): Partial<Payload> {
  return (params.itemPayload ?? {}) as Partial<Payload>;
}

/** The data indexes of all the items that the pass draws. */
export function itemIndexes(params: Params): number[] {
  return Array.from({ length: params.dataInsideLength }, (_, index) => index);
}

export function itemColour(api: Api): string {
  const colour = api.visual('color');
  return typeof colour === 'string' ? colour : '#6f8bf5';
}

/** The theme's text colour. A change of theme redraws every chart, which reads it again. */
export function textColour(): string {
  return getComputedStyle(document.documentElement).getPropertyValue('--fg') || '#333';
}

/** A length given in pixels or as a percentage of `whole`. */
export function lengthOf(length: number | string, whole: number): number {
  return typeof length === 'string' && length.endsWith('%') ? (parseFloat(length) / 100) * whole : Number(length);
}
