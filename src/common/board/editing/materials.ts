/*
 * Tables of faces and sizes by kind are flattened once, at load, into a single list of materials,
 * which searching and placing both read. A search translates names and faces and returns entries
 * that carry `kind`, `id` and the translated `text`, so a result can go straight to placing.
 * Placing looks the pair up again, takes the size from its kind and hands a text card to
 * `appendCard`.
 */
import { normalizeCanvas } from '../model/canvas.ts';
import type { Canvas, MaterialKind, Size } from '../model/records.ts';
import { type AddedCard, appendCard } from './cards.ts';

/** Its face is a literal `text`, or for words the dictionary key `textKey`. */
export interface Material {
  kind: MaterialKind;
  id: string;
  nameKey: string;
  text?: string;
  textKey?: string;
}

export const MATERIAL_KIND_KEY: Record<MaterialKind, string> = {
  icon: 'materialKindIcon',
  emoji: 'materialKindEmoji',
  sticker: 'materialKindSticker',
  avatar: 'materialKindAvatar',
  wire: 'materialKindWire',
};

/** Faces by id. A wire label has none of its own: it shows its translated name. */
const FACES: Record<MaterialKind, Record<string, string>> = {
  icon: {
    star: '★',
    heart: '♥',
    check: '✓',
    cross: '✕',
    flag: '⚑',
    warning: '⚠',
    arrow: '➜',
    gear: '⚙',
    mail: '✉',
    pencil: '✎',
    question: '?',
    dot: '●',
  },
  emoji: {
    smile: '😀',
    laugh: '😂',
    love: '😍',
    think: '🤔',
    surprise: '😮',
    sad: '😢',
    thumbsUp: '👍',
    thumbsDown: '👎',
    clap: '👏',
    eyes: '👀',
    fire: '🔥',
    party: '🎉',
  },
  sticker: {
    idea: '💡',
    target: '🎯',
    rocket: '🚀',
    pin: '📌',
    trophy: '🏆',
    bug: '🐞',
    clock: '⏰',
    chart: '📈',
    lock: '🔒',
    blocked: '🚧',
  },
  avatar: {
    person: '🧑',
    woman: '👩',
    man: '👨',
    developer: '🧑‍💻',
    designer: '🧑‍🎨',
    manager: '🧑‍💼',
    team: '👥',
    robot: '🤖',
  },
  wire: { button: '', input: '', search: '', dropdown: '', checkbox: '', heading: '', navigation: '', picture: '' },
};

const SIZES: Record<MaterialKind, Size> = {
  icon: { width: 72, height: 72 },
  emoji: { width: 72, height: 72 },
  sticker: { width: 96, height: 96 },
  avatar: { width: 96, height: 96 },
  wire: { width: 160, height: 48 },
};

/**
 * The order of `FACES` is also the order of search results.
 */
export const MATERIALS: readonly Material[] = (Object.keys(FACES) as MaterialKind[]).flatMap((kind) =>
  Object.entries(FACES[kind]).map(([id, text]) => {
    // `thumbsUp` gives `materialThumbsUp`. The kind takes no part, so an id used under two kinds
    // would share one translation.
    const nameKey = `material${id.charAt(0).toUpperCase()}${id.slice(1)}`;
    // The empty face of a wire label counts as false, so `button` gets `textKey: 'materialButton'`
    // and no `text`.
    return { kind, id, nameKey, ...(text ? { text } : { textKey: nameKey }) };
  }),
);

/** The materials whose kind, name or face holds the query, in the language of `t`. */
export function searchMaterials(query: string, t: (key: string) => string = (key) => key) {
  const say = (key: string) => t(key) || key;
  // A blank query becomes an empty string, which every string includes, so the whole list comes
  // back.
  const wanted = query.trim().toLowerCase();
  return MATERIALS.map(({ kind, id, nameKey, textKey, text = '' }) => ({
    kind,
    id,
    text: textKey ? say(textKey) : text,
    name: say(nameKey),
  })).filter(({ kind, name, text }) =>
    `${say(MATERIAL_KIND_KEY[kind])} ${name} ${text}`.toLowerCase().includes(wanted),
  );
}

/** Places a material as a small memo; `item.text` is its translated face. */
export function placeMaterial(
  doc: Canvas,
  item: Pick<Material, 'kind' | 'id' | 'text'>,
  { x = 0, y = 0 } = {},
): AddedCard {
  const material = MATERIALS.find(({ kind, id }) => kind === item.kind && id === item.id);
  // An unknown pair adds no card; the empty id tells the caller so.
  if (!material) return { doc: normalizeCanvas(doc), id: '' };
  const { kind } = material;
  return appendCard(doc, {
    type: 'text',
    x,
    y,
    ...SIZES[kind],
    text: item.text || material.text,
    color: '1',
    material: kind,
  });
}
