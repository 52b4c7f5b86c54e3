import { type KnowledgeSnapshot, renderKnowledgeSection } from '../prompt-section.ts';
import type { Catalogue } from './catalogue.ts';
import type { Directory } from './directory.ts';
import type { KernelSetup } from './setup.ts';
import type { Summaries } from './summaries.ts';

/** The kernel's share of the system prompt. Nothing here waits, or opens a base. */
export function createPrompt({ t }: KernelSetup, directory: Directory, summaries: Summaries, catalogue: Catalogue) {
  /** Stays the same while only entries change, so that a session's prompt, and the provider's cache of it, holds. */
  function promptKey(): string {
    const ids = directory.ids();
    return [catalogue.structureVersion(), ids.join(','), ids.filter(summaries.has).length].join('|');
  }

  function promptSnapshot(): KnowledgeSnapshot {
    const kbs = summaries.summaryList().map((summary) => {
      const { id, title, visibility, entries, modes, line, boundLine, indexHeader, indexLines } = summary;
      return { id, title, visibility, entries, modes, line, boundLine, indexHeader, indexLines };
    });
    return {
      promptKey: promptKey(),
      version: catalogue.structureVersion(),
      kbIds: kbs.map(({ id }) => id),
      policy: t('prompt.knowledgePolicy'),
      listIntro: t('prompt.knowledgeListIntro'),
      kbs,
    };
  }

  const promptSection = ({ bound }: { bound?: readonly string[] } = {}) =>
    renderKnowledgeSection(promptSnapshot(), bound);
  return { promptKey, promptSnapshot, promptSection };
}
