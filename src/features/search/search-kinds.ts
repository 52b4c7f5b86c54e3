/**
 * The topics and types a search may have, kept as runtime lists from which the TypeScript types
 * are derived.
 */
export const TOPICS = [
  'general',
  'news',
  'programming',
  'documentation',
  'academic',
  'finance',
  'technology',
  'legal',
  'medical',
] as const;

export const TYPES = ['web', 'images'] as const;

export type Topic = (typeof TOPICS)[number];

export interface SearchKind {
  type: (typeof TYPES)[number];
  topic: Topic;
}
