/** Views of which a window has one tab at most. */
export const PIN_VIEWS = [
  'stats',
  'planet',
  'search',
  'recent',
  'favorites',
  'personas',
  'tags',
  'trash',
  'sources',
] as const;
export type PinView = (typeof PIN_VIEWS)[number];

/** What the main area shows: documents and lists, boards, or one of the views. */
export type View = 'browse' | 'canvas' | PinView;

export const DEFAULT_VIEW: View = 'browse';

/** The pages of an opened document. */
export type DocumentPage = 'content' | 'history' | 'related';
