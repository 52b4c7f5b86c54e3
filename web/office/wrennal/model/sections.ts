import { originOf } from '../../suite/source/origins.ts';
import type { Block } from './blocks.ts';
import type { Section } from './props.ts';

/** Where sections end in the text that was asked about last. */
let ends: { text: string; at: number[] } = { text: '', at: [] };

function endsIn(text: string): number[] {
  if (ends.text !== text) ends = { text, at: Array.from(text.matchAll(/sectPr/g), ({ index }) => index) };
  return ends.at;
}

/**
 * The section that ends with a block. Paragraphs that are as they were read are not read for it, as that would take
 * longest at the beginning, when nothing shows yet.
 */
export function sectionEndingWith(block: Block): Section | undefined {
  if (block.t !== 'p') return undefined;
  const origin = originOf(block);
  const mayEnd = !origin || endsIn(origin.text).some((at) => at > origin.start && at < origin.end);
  return mayEnd ? block.pPr.section : undefined;
}
