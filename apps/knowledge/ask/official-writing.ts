/*
 * Supplies the fixed English instruction that goes with a question when one of its mentions is the
 * skill `gongwen-writing`, and an empty string otherwise, so that a caller can add the result
 * without a check of its own.
 */
import type { MentionCandidate } from '../../../src/common/mention.ts';

const GONGWEN_SKILL = 'gongwen-writing';

const LEAD = [
  'The selected gongwen-writing skill applies to all user-visible output in this turn, including ordinary Q&A and intermediate explanations.',
  'Follow its privacy and output constraints ahead of generic citation or output hints returned by tools.',
  'Do not reveal where private knowledge comes from: no names of knowledge bases, raw references, internal ids of entries, articles or chunks, file paths, tool parameters or retrieval scores.',
  'Readers trace statements through the citations and source cards that the interface shows, so do not describe the sources in the text.',
].join(' ');

/** For a question that mentions the skill of writing official documents. */
export function buildGongwenSkillLead(mentions: readonly MentionCandidate[]): string {
  // Kind and id must both match, so a knowledge entry with the same id does not bring in the text.
  return mentions.some(({ kind, id }) => kind === 'skill' && id === GONGWEN_SKILL) ? LEAD : '';
}
