const OUTLINE_SIDE_KEY = 'ostrel-office-outline-side';

export type Side = 'left' | 'right';

/** The side on which every outline stands: that of the editor, of the preview and of the office pages. */
export function readOutlineSide(fallback: string = 'left'): Side {
  let stored: string | null = null;
  try {
    stored = localStorage.getItem(OUTLINE_SIDE_KEY);
  } catch {
    // Without storage each outline stands where its host wants it.
  }
  return (stored === 'left' || stored === 'right' ? stored : fallback) === 'right' ? 'right' : 'left';
}

export function writeOutlineSide(side: Side): Side {
  try {
    localStorage.setItem(OUTLINE_SIDE_KEY, side);
  } catch {
    // It then lasts as long as the page.
  }
  return side;
}
