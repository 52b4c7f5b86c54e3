import type { Component } from 'vue';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { CardMaps } from '../session/card-records.ts';
import FileCard from './cards/FileCard.vue';
import GenerationCard from './cards/GenerationCard.vue';
import GroupCard from './cards/GroupCard.vue';
import LinkCard from './cards/LinkCard.vue';
import MemoCard from './cards/MemoCard.vue';
import RecordingCard from './cards/RecordingCard.vue';

export interface CardKind {
  matches(card: CanvasNode, cards: CardMaps): boolean;
  /** Draws the inside of the card, which it gets as the prop `card`. The frame around it is always the same. */
  component: Component<{ card: CanvasNode }>;
}

/** What draws a card: the first kind that matches. Special kinds come before the general ones. */
export const CARD_KINDS: readonly CardKind[] = [
  {
    matches: ({ type, id }, { tasks }) => type === 'text' && tasks.get(id)?.kind === 'record',
    component: RecordingCard,
  },
  { matches: ({ type }) => type === 'text', component: MemoCard },
  { matches: ({ type }) => type === 'group', component: GroupCard },
  { matches: ({ type }) => type === 'link', component: LinkCard },
  { matches: ({ gen }) => gen !== undefined, component: GenerationCard },
  { matches: () => true, component: FileCard },
];
