// Everything that the app stores, and under which key. All windows share it, but for the keys of `WINDOW_KEYS`.

/** Stored for each base, or with an id for each of its documents. */
export const BASE_KEYS = {
  fav: 'ids of favourite entries, in the order they were added',
  recent: 'ids of the entries opened last, newest first',
  personas: 'personas of the base',
  searches: 'search history, newest first',
  askSuggHide: 'suggested questions that the user hid',
  searchPrefs: 'how the search page searches and shows',
  openTabs: 'the document tabs, written by the primary window only',
  treeOpen: 'ids of unfolded documents',
  canvas: 'id of the last open board',
  view: "with a board's id: its camera on this machine",
  draft: "with a document's id: its unsaved work",
  draftTail: "with a document's id: what was typed after its draft, when the page went away",
  draftIds: 'ids of the documents that have a draft',
} as const;

/** Stored once. */
export const APP_KEYS = {
  lastKb: 'id of the base that was open last',
  workScope: '"current" base or "all"',
  pickChatSide: 'where the chat pane stands: "end" or "mid"',
  relatedDockWidth: 'width of the related dock',
  docSideWidth: 'width of the column beside the document',
  'pref.paperSize': 'paper size',
  'planet.look': 'shape and theme of the nebula',
  cloudPos: 'parts of speech that the word cloud shows',
  cloudPosTags: 'parts of speech of known terms',
  canvasRecordDraft: 'a board recording in progress',
  canvasRecordCaption: 'whether recordings get captions',
  canvasGenVoice: 'the voice of spoken cards',
  canvasGenOrders: 'pictures and speech that are being made for cards',
} as const;

/** Each window keeps its own value of these. The one written last is where the next window starts. */
export const WINDOW_KEYS = {
  pickChatOpen: 'the chat pane is open',
  'pref.outline': 'the outline is shown',
  'pref.focus': 'the tree is hidden, so that only the document shows',
  'pref.officialProps': 'the fields of an official document are unfolded',
  'pref.paperZoom': 'zoom of the paper',
  'pref.paperZoomFit': 'the paper is as wide as its column',
} as const;

export type BaseKey = keyof typeof BASE_KEYS;
export type SharedKey = keyof typeof APP_KEYS | keyof typeof WINDOW_KEYS;

/** What the server accepts as a key. */
const VALID_KEY = /^[a-zA-Z0-9][\w.-]{0,63}$/;

/**
 * The key of something that belongs to a base, or to one of its documents. Ids may be too long for a key, or begin
 * with a character that a key may not begin with. A hash then stands in for them.
 */
export function storeKey(kb: string, name: BaseKey, id = ''): string {
  const key = [kb, name, id].filter(Boolean).join('.');
  return VALID_KEY.test(key) ? key : `x.${hashOf(`${kb}/${id}`)}.${name}`;
}

/** 64 bits, so that no two documents of a user share a key by chance. No secret depends on it. */
function hashOf(text: string): string {
  return [1, 2].map((seed) => hash32(text, seed).toString(36)).join('-');
}

/** FNV-1a with a seed, and a last step that spreads each character over all bits. */
function hash32(text: string, seed: number): number {
  let hash = 0x811c9dc5 ^ Math.imul(seed, 0x9e3779b1);
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
  return (hash ^ (hash >>> 16)) >>> 0;
}
