import type { Os } from '../../../web/shell/api/app-api.ts';

/** The 3D engine with a scene in it, as the shell gives them. */
export type Stage = Awaited<ReturnType<Os['three']>>;
export type Engine = Stage['THREE'];

export const prefersCalm = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** How points of light are drawn. In a dark theme they add up, on a light ground that would bleach them. */
export function lightLook({ NormalBlending, AdditiveBlending }: Engine, dark: boolean) {
  const blending = dark ? AdditiveBlending : NormalBlending;
  return { transparent: true, depthWrite: false, toneMapped: false, blending } as const;
}
