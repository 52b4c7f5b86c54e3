/*
 * Checks the text and references that go into a chat about knowledge entries, and the citations
 * that come back. The first cases cover the lead that states the scope, the merging of mentions,
 * the prompt built from selected passages and the ranking of mention candidates; the later ones
 * follow written references to titles, cards and loaded entries. Nearly everything is computed
 * from literals, while cited entries are read through a recording function in place of the API.
 */
import type { MentionCandidate } from '../../../src/common/mention.ts';
import { buildKnowledgeSelectionPrompt } from '../ask/attached-material.ts';
import { buildAskLead, buildReadingLead } from '../ask/leads.ts';
import { kbMentionCandidates, kbMentionTier, rankKbMentions } from '../ask/mention-rank.ts';
import { appendAskReferences, mergeAskMentions } from '../ask/mentions.ts';
import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { AssistantItem, ChatItem, CitationsItem } from '../../../web/chat/turn/items.ts';
import { createCitedEntries } from '../citations/cited-entries.ts';
import { localizeCiteError } from '../citations/follow-answers.ts';
import { toInlineCites } from '../citations/inline-titles.ts';
import { linkAt } from '../citations/links-in-text.ts';
import { placeCiteCard, settleCiteCards } from '../citations/source-cards.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { createTr } from '../texts/dictionary.ts';
import type { Suite } from './suite.ts';

/**
 * Reduces mentions to kb/id, so the assertions cover order, duplicates and the chosen base but not
 * labels.
 */
const named = (mentions: readonly MentionCandidate[]) => mentions.map(({ id, kb }) => `${kb}/${id}`);

const card = (id: string, fields: Partial<KnowledgeCitation> = {}): KnowledgeCitation => {
  return {
    ref: `sea/${id}`,
    kb: 'sea',
    id,
    title: id,
    path: '',
    modality: 'text',
    source: '',
    attachments: [],
    ...fields,
  };
};
/**
 * Only the fields needed to place a card are given; the cast covers the rest of the type.
 */
const answer = (id: string) => ({ kind: 'assistant', id, content: '' }) as AssistantItem;

export const selfTestConversationApi: Suite = async ({ assert }) => {
  await assert.case('cite-error-localize', () => {
    const tr = createTr({ lang: 'en' });
    // The base name has to be cut out of the message without the hint in brackets that follows it.
    const error = 'Knowledge base not found: see (use list)';
    assert.equal(localizeCiteError(error, tr), tr('kbNotFound', { kb: 'see' }));
  });

  await assert.case('ask-scope-lead', () => {
    const scope = { kind: 'entry', id: 'k_1', title: 'Tides' };
    // An entry scope adds a second line that limits the answer to that entry and what lies under
    // it.
    assert.match(buildAskLead(scope, 'sea', 'Asked'), /^Asked \(kb=sea\)\nUse only .*id=k_1 title=Tides.*under=k_1\./);
    // A scope that is the whole base needs no restriction, so the lead stays a single line.
    assert.equal(buildAskLead({ kind: 'kb', id: 'sea' }, 'sea', 'Asked'), 'Asked (kb=sea)');
    // With all set, the entry restriction disappears although the scope is still passed.
    assert.ok(!buildAskLead(scope, 'sea', 'Asked', { all: true }).includes('k_1'));

    // The second mention has no id and is expected to vanish from the results.
    const typed = [{ kind: 'entry', id: 'k_1', label: 'Tides', kb: 'sea' }, { kind: 'entry' }];
    // Duplicates are recognised by id alone: the scope would be land/k_1, but the typed sea/k_1
    // already covers it and keeps its own base.
    assert.deepEqual(named(mergeAskMentions(typed, scope, 'land')), ['sea/k_1']);
    // A scope not yet mentioned goes first and takes the base passed as the last argument.
    assert.deepEqual(named(mergeAskMentions(typed, { ...scope, id: 'k_2' }, 'land')), ['land/k_2', 'sea/k_1']);
    const references = ['k_1', 'k_3', 'k_3'].map((id) => ({ kind: 'entry' as const, id, kb: 'air' }));
    // References are added after the typed mentions. k_1 is skipped although its base differs, and
    // the repeated k_3 is added once.
    assert.deepEqual(named(appendAskReferences(typed, references, 'land')), ['sea/k_1', 'air/k_3']);
  });

  await assert.case('conversation-api', () => {
    const passage = { kind: 'quote' as const, text: ' Noon. ', title: 'Tides' };
    const piece = { kind: 'canvas' as const, text: 'A box', entryId: 'k_2' };
    // The blank selection is dropped. Quotes are numbered apart from board pieces and come first,
    // so Noon is Passage 1 although the board piece leads the input.
    const prompt = buildKnowledgeSelectionPrompt([piece, { text: ' ' }, passage], ' Why? ');
    // The class [^] matches line breaks too, which a dot would not, so the pattern can span the
    // text between both blocks.
    assert.match(prompt, /Passage 1 \(Tides\):\n<<<\nNoon\.\n>>>[^]*Board selection 1 entry=k_2:\n<<<\nA box\n>>>/);
    assert.ok(prompt.endsWith('\n\nUser instruction:\n\nWhy?'));
    // With no selection, the trimmed question is sent without any framing.
    assert.equal(buildKnowledgeSelectionPrompt([], ' Why? '), 'Why?');

    // Lower tiers are closer matches: equal apart from case 0, prefix 1, contained 2. Next come
    // labels that share only a part of the query, bcd at 4 and cd at 7, and then a-d with just two
    // letters in order at 8. The reversed d-a does not match.
    const tiers = ['ABCD', 'abcde', 'xabcd', 'xbcd', 'xcd', 'a-d', 'd-a'].map((label) => kbMentionTier(label, 'abcd'));
    assert.deepEqual(tiers, [0, 1, 2, 4, 7, 8, -1]);
    // A query of two letters gets no such loose match, even with both letters in order.
    assert.equal(kbMentionTier('a-b', 'ab'), -1);

    const [tides, moon] = [
      { id: 'k_1', title: 'Tides', path: 'Sea/Tides', updatedAt: '2026-01-01T00:00:00Z' },
      { id: 'k_2', title: 'Tides and moon', path: 'Moon', updatedAt: '2026-02-01T00:00:00Z' },
    ];
    const sources = { kb: 'sea', kbTitle: 'My sea', current: moon, recent: [tides, moon] };
    // moon is both current and recent but is listed once, at the front. Its path has no folder, so
    // the hint falls back to the base title; tides shows its folder Sea.
    const near = kbMentionCandidates(sources);
    assert.deepEqual(
      near.map(({ id, hint, tip }) => [id, hint, tip]),
      [
        ['k_2', 'My sea', 'My sea / Tides and moon'],
        ['k_1', 'Sea', 'Sea / Tides'],
      ],
    );
    // moon now also appears twice in the tree, once nested under tides. After ranking, each entry
    // is left once, and the exact title comes before the one that merely starts with the query.
    const found = kbMentionCandidates({
      ...sources,
      query: 'tides',
      tree: { children: [moon, { ...tides, children: [moon] }] },
    });
    assert.deepEqual(named(rankKbMentions(found, 'tides')), ['sea/k_1', 'sea/k_2']);
  });

  await assert.case('pick-chat-import', () => {
    const titles = new Map([
      ['k_1', 'sea/《Tides》：3~7'],
      ['k_2', 'Moon'],
      ['k_gone', ''],
    ]);
    const written = (text: string) => toInlineCites(text, ({ id }) => titles.get(id)).body;
    assert.equal(written('Noon [sea/k_1#0] [sea/k_2]. Gone [sea/k_gone].'), 'Noon《Tides》、《Moon》. Gone.');
    // References inside code spans stay as written, and so does [1/3], which has the slash form
    // but no known title.
    assert.equal(written('- [sea/k_2]\n`[sea/k_2]` [1/3]'), '- 《Moon》\n`[sea/k_2]` [1/3]');
    assert.equal(written('~~~\n[sea/k_2]\n~~~~\n[sea/k_2]'), '~~~\n[sea/k_2]\n~~~~\n《Moon》');

    const text = 'See [sea/k_1#4] or [yes/no].';
    assert.deepEqual(linkAt(text, text.indexOf(']') + 1)?.passage, { kb: 'sea', chunkIdx: 4 });
    // yes/no looks like base/id but is not taken for an entry reference.
    assert.equal(linkAt(text, text.indexOf('yes')), null);

    const [first, second] = [answer('1'), answer('2')];
    const question = { kind: 'user', content: '' } as ChatItem;
    const items: ChatItem[] = [question, first, question, second];
    // Each card goes right behind the answer it belongs to, not at the end of the list, so the
    // first one lands before the second question.
    placeCiteCard(items, card('k_1'), first);
    placeCiteCard(items, card('k_2'), second);
    assert.deepEqual(items.map(({ kind }) => kind).join(' '), 'user assistant citations user assistant citations');
    const official: CitationsItem = {
      kind: 'citations',
      items: [card('k_2', { title: '' }), card('k_3')],
      open: false,
    };
    // The official list arrives at the end with an empty title for k_2; after settling, that title
    // has to be filled in.
    items.push(official);
    settleCiteCards(items);
    assert.deepEqual([items.length, official.items.map(({ title }) => title)], [6, ['k_2', 'k_3']]);
  });

  await assert.case('reading-lead', () => {
    // An id of spaces counts as missing and gives no lead at all.
    assert.equal(buildReadingLead({ kb: 'sea', id: ' ' }), '');
    // The line break in the title is collapsed to one space so that the lead keeps its form.
    assert.match(buildReadingLead({ kb: 'sea', id: 'k_1', title: 'The\n tides' }), /kb=sea id=k_1 title=The tides\./);
  });

  await assert.case('cite-missing-kb', async () => {
    const asked: string[] = [];
    const entry = {
      id: 'k_1',
      title: 'Tides',
      body: 'High\nwater',
      path: '',
      source: '',
      modality: 'text',
      attachments: [],
    };
    // The chunk covers the four characters of High, which is why the expected last line is 1.
    const chunks = [{ offset: 0, length: 4, heading: '' }];
    const inv = async ({ kb, id }: { kb: string; id: string }) => {
      asked.push(`${kb}/${id}`);
      if (kb === 'sea' && id === 'k_1') return { entry, chunks };
      throw new Error(kb === 'sea' ? 'No such entry' : `Knowledge base not found: ${kb} (use list)`);
    };
    const api = { inv } as unknown as Pick<KnowledgeApi, 'inv'>;
    const entries = createCitedEntries({ api, kbId: { value: 'sea' }, kbs: { value: [{ id: 'sea' }] } });
    const cites = [0, 0, 9].map((chunk) => entries.resolveCiteCard({ kb: 'see', id: 'k_1', chunk }));
    const found = await Promise.all(cites);
    assert.deepEqual(
      found.map((source) => [source?.ref, source?.lineEnd, source?.whole]),
      [
        ['sea/k_1#0', 1, undefined],
        ['sea/k_1#0', 1, undefined],
        ['sea/k_1', undefined, true],
      ],
    );
    // The base see fails first and the current base sea is tried next: two reads for three
    // citations.
    assert.deepEqual(asked, ['see/k_1', 'sea/k_1'], 'passages of one entry read it once');

    const failure = await entries.resolveCiteCard({ kb: 'see', id: 'k_2' }).catch((error: Error) => error.message);
    const tr = createTr({ lang: 'en' });
    assert.equal(localizeCiteError(String(failure), tr), tr('kbNotFound', { kb: 'see' }));
  });
};
