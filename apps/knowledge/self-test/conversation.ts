import type { MentionCandidate } from '../../../src/common/mention.ts';
import { buildKnowledgeSelectionPrompt } from '../ask/attached-material.ts';
import { buildAskLead, buildReadingLead } from '../ask/leads.ts';
import { kbMentionCandidates, kbMentionTier, rankKbMentions } from '../ask/mention-rank.ts';
import { appendAskReferences, mergeAskMentions } from '../ask/mentions.ts';
import { buildAskSuggestions } from '../ask/suggestions.ts';
import type { Suite } from './suite.ts';

const named = (mentions: readonly MentionCandidate[]) => mentions.map(({ id, kb }) => `${kb}/${id}`);

export const selfTestConversation: Suite = async ({ assert }) => {
  await assert.case('ask-suggestions', () => {
    const sources = {
      hot: [{ query: 'tax' }, { query: 'a question that is much too long for a chip' }, { query: ' TAX ' }],
      pinnedTitles: ['', 'The harbour master of Lisbon'],
      hasEntries: true,
      starters: ['What is new?', 'And then?'],
      pinTemplate: 'Sum up {title}',
    };
    assert.deepEqual(buildAskSuggestions(sources), ['tax', 'Sum up The harbour…', 'What is new?']);
    assert.deepEqual(buildAskSuggestions({ ...sources, hidden: ['Tax '] }), ['Sum up The harbour…', 'What is new?']);
    assert.deepEqual(buildAskSuggestions({ ...sources, hasEntries: false }), []);
  });

  await assert.case('ask-scope-lead', () => {
    const scope = { kind: 'entry', id: 'k_1', title: 'Tides' };
    assert.match(buildAskLead(scope, 'sea', 'Asked'), /^Asked \(kb=sea\)\nUse only .*id=k_1 title=Tides.*under=k_1\./);
    assert.equal(buildAskLead({ kind: 'kb', id: 'sea' }, 'sea', 'Asked'), 'Asked (kb=sea)');
    assert.ok(!buildAskLead(scope, 'sea', 'Asked', { all: true }).includes('k_1'));
    assert.equal(buildReadingLead({ kb: 'sea', id: ' ' }), '');
    assert.match(buildReadingLead({ kb: 'sea', id: 'k_1', title: 'The\n tides' }), /kb=sea id=k_1 title=The tides\./);

    const typed = [{ kind: 'entry', id: 'k_1', label: 'Tides', kb: 'sea' }, { kind: 'entry' }];
    assert.deepEqual(named(mergeAskMentions(typed, scope, 'land')), ['sea/k_1']);
    assert.deepEqual(named(mergeAskMentions(typed, { ...scope, id: 'k_2' }, 'land')), ['land/k_2', 'sea/k_1']);
    const references = ['k_1', 'k_3', 'k_3'].map((id) => ({ kind: 'entry' as const, id, kb: 'air' }));
    assert.deepEqual(named(appendAskReferences(typed, references, 'land')), ['sea/k_1', 'air/k_3']);
  });

  await assert.case('ask-material', () => {
    const passage = { kind: 'quote' as const, text: ' Noon. ', title: 'Tides' };
    const piece = { kind: 'canvas' as const, text: 'A box', entryId: 'k_2' };
    const prompt = buildKnowledgeSelectionPrompt([piece, { text: ' ' }, passage], ' Why? ');
    assert.match(prompt, /Passage 1 \(Tides\):\n<<<\nNoon\.\n>>>[^]*Board selection 1 entry=k_2:\n<<<\nA box\n>>>/);
    assert.ok(prompt.endsWith('\n\nUser instruction:\n\nWhy?'));
    assert.equal(buildKnowledgeSelectionPrompt([], ' Why? '), 'Why?');
  });

  await assert.case('mention-rank', () => {
    const tiers = ['ABCD', 'abcde', 'xabcd', 'xbcd', 'xcd', 'a-d', 'd-a'].map((label) => kbMentionTier(label, 'abcd'));
    assert.deepEqual(tiers, [0, 1, 2, 4, 7, 8, -1]);
    assert.equal(kbMentionTier('a-b', 'ab'), -1);

    const [tides, moon] = [
      { id: 'k_1', title: 'Tides', path: 'Sea/Tides', updatedAt: '2026-01-01T00:00:00Z' },
      { id: 'k_2', title: 'Tides and moon', path: 'Moon', updatedAt: '2026-02-01T00:00:00Z' },
    ];
    const sources = { kb: 'sea', kbTitle: 'My sea', current: moon, recent: [tides, moon] };
    const near = kbMentionCandidates(sources);
    assert.deepEqual(
      near.map(({ id, hint, tip }) => [id, hint, tip]),
      [
        ['k_2', 'My sea', 'My sea / Tides and moon'],
        ['k_1', 'Sea', 'Sea / Tides'],
      ],
    );
    const found = kbMentionCandidates({
      ...sources,
      query: 'tides',
      tree: { children: [moon, { ...tides, children: [moon] }] },
    });
    assert.deepEqual(named(rankKbMentions(found, 'tides')), ['sea/k_1', 'sea/k_2']);
  });
};
