import type { Tr } from '../../texts/dictionary.ts';

const NUMBERED = /^(?:\D{0,12}[\s_-]?)?\d+$/;

/**
 * What speakers are called: those whom a recogniser only numbers by the order in which they speak, and the others by the
 * name that they have.
 */
export function speakerNames(said: Iterable<{ speaker: string }>, tr: Tr): (speaker: string) => string {
  const numbered = new Set<string>();
  for (const { speaker } of said) if (NUMBERED.test(speaker)) numbered.add(speaker);
  const names = new Map([...numbered].map((speaker, at) => [speaker, tr('canvasSpeaker', { n: at + 1 })]));
  return (speaker) => names.get(speaker) ?? speaker;
}
