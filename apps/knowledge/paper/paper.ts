import { computed, shallowRef } from 'vue';
import type { AppStorage } from '../../../web/services/storage.ts';
import { keepPreference, readPreference } from '../data/preferences.ts';
import {
  clampPaperZoom,
  clampPaperZoomRange,
  computeFitPaperZoom,
  normalizePaperSize,
  type PaperSize,
  paperWidthPx,
} from './sizes.ts';

/** Room beside the paper. */
const MARGIN_PX = 32;

/** How large the reader wants documents, and on what paper. */
export function createPaper(storage: AppStorage) {
  /** The reader's own zoom, while the paper doesn't follow its column. */
  const paperZoom = shallowRef(1);
  const paperZoomFit = shallowRef(true);
  const paperSize = shallowRef<PaperSize>('a4');
  /** The width of the column that the paper lies in. */
  const hostWidth = shallowRef(0);

  const fitZoom = computed(() => computeFitPaperZoom(hostWidth.value - MARGIN_PX, paperWidthPx(paperSize.value)));

  function setPaperZoom(zoom: number, { fit = false, free = false } = {}): void {
    paperZoomFit.value = fit;
    paperZoom.value = fit || free ? clampPaperZoomRange(zoom) : clampPaperZoom(zoom);
    keepPreference(storage, 'pref.paperZoom', paperZoom.value);
    keepPreference(storage, 'pref.paperZoomFit', fit);
  }

  const applyFitPaperZoom = () => setPaperZoom(fitZoom.value, { fit: true });
  const shownZoom = () => (paperZoomFit.value ? fitZoom.value : paperZoom.value);

  return {
    paperZoom,
    paperZoomFit,
    paperSize,
    hostWidth,
    setPaperZoom,
    applyFitPaperZoom,

    /** The zoom to draw paper with. Beside a panel it gets no wider than its column. */
    zoomBeside: (panel: boolean): number => (panel ? Math.min(shownZoom(), fitZoom.value) : shownZoom()),

    /** A factor from a gesture, or the zoom that the editor's status bar asks for. */
    pinchPaperZoom(zoom: number | { ratio: number; fit?: 'width' | 'page' }): void {
      if (typeof zoom === 'number') {
        if (zoom > 0) setPaperZoom(shownZoom() * zoom, { free: true });
      } else if (zoom.fit === 'width') {
        applyFitPaperZoom();
      } else if (zoom.ratio > 0) {
        setPaperZoom(zoom.ratio, { free: true });
      }
    },

    setPaperSize(size: PaperSize): void {
      paperSize.value = normalizePaperSize(size);
      keepPreference(storage, 'pref.paperSize', paperSize.value);
    },

    async restore(): Promise<void> {
      const [zoom, fit, size] = await Promise.all([
        readPreference(storage, 'pref.paperZoom', 1),
        readPreference(storage, 'pref.paperZoomFit'),
        readPreference(storage, 'pref.paperSize'),
      ]);
      // A first start fits the width.
      paperZoomFit.value = fit === null || fit === true;
      paperZoom.value = (paperZoomFit.value ? clampPaperZoomRange : clampPaperZoom)(Number(zoom));
      paperSize.value = normalizePaperSize(size);
    },
  };
}
