// Whether an app has drawn anything, and whether that fits its window.

import { nextTick } from 'vue';
import type { OverflowReport, RenderProbe, SizeProbe } from '../../../src/common/app-verify.ts';
import { clamp } from '../../../src/common/clamp.ts';
import { asList, asNumber } from '../../../src/common/json.ts';
import { appMountEls } from '../../core/apps/mount-els.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { waitFrames } from '../capture/frame-waits.ts';

const CONTROLS = 'button, input, textarea, select, a, [role="button"], canvas, img, video, svg';
const OVERFLOW_FAIL_PX = 8;
const ROOT_TOLERANCE_PX = 1;
const CHILD_TOLERANCE_PX = 2;
const MAX_ELEMENTS = 600;

/**
 * An app without a mount element counts as empty. One character of text is not content by itself,
 * but a single control is, even with no text. `overflow` is left out when everything fits.
 */
export function probeAppRender(win: WindowRecord): RenderProbe {
  const root = appMountEls.get(win.id);
  const textLen = root?.textContent.trim().length ?? 0;
  const controls = root?.querySelectorAll(CONTROLS).length ?? 0;
  const hasContent = textLen >= 2 || controls >= 1;
  const overflow = root && probeAppOverflow(root);
  return { hasContent, textLen, controls, empty: !hasContent, ...(overflow && { overflow }) };
}

function probeAppOverflow(root: HTMLElement): OverflowReport | null {
  const { scrollWidth, scrollHeight, clientWidth, clientHeight } = root;
  const extent = { scrollWidth, scrollHeight, clientWidth, clientHeight };
  const scrolls = excess(extent) > ROOT_TOLERANCE_PX;
  const offenders = outOfBounds(root);
  const [first] = offenders;
  if (!scrolls && !first) return null;
  return {
    ...(scrolls && { root: extent }),
    ...(first && { outOfBounds: offenders.length, firstOffender: describe(first) }),
  };
}

/** A root that scrolls by itself means that the app's chain of heights is broken somewhere. */
export function rootOverflowBroken(report: OverflowReport | undefined): boolean {
  // Stricter than the report itself: a root that scrolls by 5 px is reported, as that is over 1,
  // but does not count as broken until it passes 8.
  return !!report?.root && excess(report.root) > OVERFLOW_FAIL_PX;
}

function excess({ scrollWidth, scrollHeight, clientWidth, clientHeight }: NonNullable<OverflowReport['root']>): number {
  return Math.max(scrollWidth - clientWidth, scrollHeight - clientHeight);
}

function outOfBounds(root: HTMLElement): Element[] {
  const bounds = root.getBoundingClientRect();
  // Against a root without an area, nearly everything in it would seem to stick out.
  if (!bounds.width || !bounds.height) return [];
  const clipping = new Map<Element, boolean>();

  function clipped({ parentElement: parent }: Element): boolean {
    if (!parent || parent === root) return false;
    // What an ancestor below the root cuts off or scrolls is no overflow of the app. Answers are
    // kept for each parent, so siblings don't climb the same chain again.
    const answer = clipping.get(parent) ?? (getComputedStyle(parent).overflow !== 'visible' || clipped(parent));
    clipping.set(parent, answer);
    return answer;
  }

  function sticksOut(element: Element): boolean {
    const { left, top, right, bottom, width, height } = element.getBoundingClientRect();
    // The farthest reach past any of the four edges, negative for an element well inside. With the
    // root's right edge at 800, an element ending at 805 gives 5 and is over the tolerance.
    const beyond = Math.max(right - bounds.right, bottom - bounds.bottom, bounds.left - left, bounds.top - top);
    return (width > 0 || height > 0) && beyond > CHILD_TOLERANCE_PX && !clipped(element);
  }

  return [...root.querySelectorAll('*')].slice(0, MAX_ELEMENTS).filter(sticksOut);
}

function describe(element: Element): string {
  const classes = element instanceof SVGElement ? [] : [...element.classList].slice(0, 2);
  return [element.tagName.toLowerCase(), ...classes].join('.');
}

/** Looks at the layout again in a smaller window, and leaves the window as it was. */
export async function probeAppRenderSizes(
  win: WindowRecord,
  sizes: unknown,
  baseOverflow: OverflowReport | null,
): Promise<SizeProbe[]> {
  const own = { w: Math.round(win.w), h: Math.round(win.h) };
  // Without sizes, one step at 70% is tried: 1000 × 700 gives 700 × 490, while a width of 400
  // gives 360 rather than 280.
  const steps = asList(sizes).length > 0 ? asList(sizes) : [[Math.max(360, own.w * 0.7), Math.max(320, own.h * 0.7)]];
  const probes: SizeProbe[] = [{ ...own, overflow: baseOverflow }];
  try {
    for (const step of steps) {
      const [w, h] = asList(step).map((length) => Math.round(asNumber(length)));
      // A missing or zero length keeps the window's own, so `[500]` in a 900 × 600 window gives
      // 500 × 600.
      const size = { w: clamp(w || own.w, 320, own.w), h: clamp(h || own.h, 220, own.h) };
      // The window's own size is already the first probe, taken from `baseOverflow`.
      if (size.w === own.w && size.h === own.h) continue;
      await resize(win, size);
      // Looked up again after each resize, because the app may have been unmounted during the
      // wait.
      const root = appMountEls.get(win.id);
      if (!root) break;
      probes.push({ ...size, overflow: probeAppOverflow(root) });
    }
  } finally {
    // Also runs after the `break` or an error, so the window doesn't stay small.
    await resize(win, own);
  }
  return probes;
}

async function resize(win: WindowRecord, size: { w: number; h: number }): Promise<void> {
  Object.assign(win, size);
  // Vue has to patch the new size into the page before a frame can lay it out; measuring sooner
  // would give the old layout.
  await nextTick();
  await waitFrames(1);
}
