/*
 * Builds the SVG of each prop on demand and updates it from the pose on every draw. Each prop has
 * two nested groups: the outer one carries visibility, opacity and clipping, the inner one the
 * movement, so the floor's edge stays still while the prop moves through it.
 */
import { s as svg } from '../../core/dom.ts';
import type { PoseState } from '../poses/pose-state.ts';
import type { Parts, PropFrame, PropSpec } from '../props/prop.ts';
import { scoutProps } from '../props/props.ts';
import { clamp, fmtNum } from '../timing.ts';
import { move, setAttr, show } from './attributes.ts';
import { partsOf } from './parts.ts';

interface BuiltProp {
  wrap: SVGElement;
  inner: SVGElement;
  parts: Parts;
}

/** Shows the props that a pose asks for. Each is built when it is first seen, and hidden afterwards. */
export class PropLayers {
  readonly #layers: Parts;
  readonly #floorClip: string;
  readonly #built = new Map<string, BuiltProp>();

  constructor(layers: Parts, uid: number) {
    this.#layers = layers;
    // The uid has to be the one given to `buildScoutSvg`, which defines the clip path under this
    // id.
    this.#floorClip = `url(#scout${uid}-floor)`;
  }

  draw({ props }: PoseState, frame: PropFrame): void {
    for (const [name, { wrap }] of this.#built) if (!props[name]) show(wrap, false);
    for (const [name, state] of Object.entries(props)) {
      const spec = scoutProps[name];
      if (!spec) continue;
      const opacity = clamp(state.o ?? 1);
      // A prop that is invisible from the start is not even built.
      if (opacity <= 0.001) {
        show(this.#built.get(name)?.wrap, false);
        continue;
      }
      const { wrap, inner, parts } = this.#built.get(name) ?? this.#build(name, spec);
      show(wrap, true);
      setAttr(wrap, 'opacity', opacity);
      if (spec.clipToFloor) setAttr(wrap, 'clip-path', state.clip ? this.#floorClip : 'none');
      const [atX, atY] = spec.at ?? [0, 0];
      const [pivotX, pivotY] = spec.pivot ?? [0, 0];
      // The lower limit keeps the matrix invertible when a prop shrinks to zero.
      const turned = `rotate(${fmtNum(state.r ?? 0)}) scale(${fmtNum(Math.max(0.001, state.s ?? 1))})`;
      const place = move((state.x ?? atX) + pivotX, (state.y ?? atY) + pivotY);
      // Moves the pivot to the origin, turns and scales there, and moves it back out: with x 50
      // and pivot 10, that point stays at 60.
      setAttr(inner, 'transform', `${place} ${turned} ${move(-pivotX, -pivotY)}`);
      spec.update?.(parts, state, frame, inner);
    }
  }

  #build(name: string, spec: PropSpec): BuiltProp {
    const inner = svg('g');
    inner.innerHTML = spec.svg;
    const wrap = svg('g', { 'data-prop': name }, inner);
    this.#layers[spec.layer === 'head' ? 'headL' : spec.layer]?.append(wrap);
    spec.build?.(inner);
    // Parts are collected after `build`, so elements that it adds are found too.
    const built = { wrap, inner, parts: partsOf(inner, 'k') };
    this.#built.set(name, built);
    return built;
  }
}
