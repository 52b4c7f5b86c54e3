// How wide the pane is, where it stands, and what the app beside it is told of that.

import { computed, ref, type Ref, watchEffect } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import { asNumber } from '../../../src/common/json.ts';
import { contentZoom } from '../../core/font-scale.ts';
import type { WindowRecord } from '../../core/records/window.ts';

export const DEFAULT_WIDTH = 320;
export const MIN_WIDTH = 240;
const NARROW_BELOW = 720;
const MAX_SHARE = 0.42;
const CONTENT_MIN = 280;

/** In a narrow window the pane may take all of it; otherwise it leaves the content the larger part. */
export function clampPickChatWidth(width: unknown, windowWidth: number, narrow = windowWidth < NARROW_BELOW): number {
  const host = Math.max(MIN_WIDTH, Math.round(windowWidth) || DEFAULT_WIDTH);
  const max = narrow ? host : Math.min(Math.round(MAX_SHARE * host), host - CONTENT_MIN);
  return clamp(Math.round(asNumber(width)) || DEFAULT_WIDTH, MIN_WIDTH, max);
}

export function usePaneGeometry(win: WindowRecord, body: Readonly<Ref<HTMLElement | null>>) {
  /** The width that the user chose, which a window that grows again gives back. */
  const wantedWidth = ref(DEFAULT_WIDTH);
  const full = ref(false);

  const width = computed(() => clampPickChatWidth(wantedWidth.value, win.w));
  const shown = computed(() => win.pickChatOpen && !win.docCover && !win.dashOn);
  const fills = computed(() => full.value || win.pickChatWide || !!win.pickChatCover);
  const mid = computed(() => win.pickChatSide === 'mid');
  /** It lies over the content instead of taking room from it. */
  const floats = computed(() => (mid.value ? !win.columns : win.w < NARROW_BELOW));

  watchEffect(function applyPickChatGap() {
    const covered = shown.value && !fills.value && floats.value ? Math.round(width.value / contentZoom()) : 0;
    win.pickChatGap = mid.value ? covered : 0;
    body.value?.style.setProperty('--pick-chat-gap', `${mid.value ? covered : 0}px`);
    body.value?.style.setProperty('--pick-chat-cover-end', `${mid.value ? 0 : covered}px`);
  });

  return { wantedWidth, width, full, shown, fills, mid, floats };
}
