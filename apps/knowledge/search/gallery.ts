/**
 * Works out how many pictures fit a given width, and cuts a folded gallery to that many.
 */
const GALLERY_ROWS = 3;
const GALLERY_MIN = 96;
const GALLERY_GAP = 8;

export function galleryColumnCount(width: number, min = GALLERY_MIN, gap = GALLERY_GAP): number {
  // The last column needs no gap, so one is added to the width: 320 gives 328 / 104, which is 3.
  return Math.max(1, Math.floor((Math.floor(width || 0) + gap) / (min + gap)));
}

/** How many pictures a folded gallery shows. */
export function galleryPreviewLimit(width: number, rows = GALLERY_ROWS, min = GALLERY_MIN, gap = GALLERY_GAP): number {
  return galleryColumnCount(width, min, gap) * rows;
}

export function sliceGalleryItems<Item>(items: readonly Item[], expanded: boolean, limit: number): readonly Item[] {
  // Without a limit the narrowest gallery counts: one column of three rows.
  return expanded ? items : items.slice(0, limit > 0 ? limit : galleryPreviewLimit(0));
}
