/*
 * Checks citations from stored passage to displayed source: locating a passage in its text,
 * replacing written references with titles, placing source cards in a chat and loading the cited
 * entry. Most inputs are literals, and the last case puts a recording function in place of the
 * knowledge API. Card placement and settling change the items array itself, so the calls in that
 * case build on one another.
 */
import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { AssistantItem, ChatItem, CitationsItem } from '../../../web/chat/turn/items.ts';
import { createCitedEntries } from '../citations/cited-entries.ts';
import { localizeCiteError } from '../citations/follow-answers.ts';
import { toInlineCites } from '../citations/inline-titles.ts';
import { linkAt } from '../citations/links-in-text.ts';
import { citeAnchors, citeLineBadgeText, citeNeedle, pdfPageOf, pdfSearchText } from '../citations/passage-text.ts';
import { placeCiteCard, settleCiteCards } from '../citations/source-cards.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { createTr } from '../texts/dictionary.ts';
import type { Suite } from './suite.ts';

/**
 * Later fields win through the spread, so a case can blank the title, which otherwise equals the
 * id.
 */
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
const answer = (id: string) => ({ kind: 'assistant', id, content: '' }) as AssistantItem;

export const selfTestCitations: Suite = async ({ assert }) => {
  await assert.case('cite-needle', () => {
    const body = '# 标题\n\n正文段落。';
    // Offset 6 is the first character after the heading and its blank line. The length of 10 runs
    // past the five characters left, and the result simply stops at the end of the body.
    assert.deepEqual(citeNeedle(body, { heading: '标题', offset: 6, length: 10 }), {
      heading: '标题',
      text: '正文段落。',
    });
    assert.equal(citeLineBadgeText('a\nbb', { lineStart: 1, lineEnd: 2 }), 'L1~L2');
    // An image source gets no line badge, even with valid line numbers.
    assert.equal(citeLineBadgeText('a\nbb', { lineStart: 1, lineEnd: 2, source: '现场/工地.jpg' }), '');
    const list = '- **One** and [two](x)\n\n1. `three` | four five six seven eight nine';
    const whole = { offset: 0, length: list.length };
    // Markup, spaces and the table bar are dropped before 16 characters are taken from each end:
    // One, and, two, three plus fo makes 16.
    assert.deepEqual(citeAnchors(list, whole), { start: 'Oneandtwothreefo', end: 'ixseveneightnine' });
    // Five characters are too few for two separate anchors, so the end stays empty.
    assert.deepEqual(citeAnchors('## Short', { offset: 0, length: 8 }), { start: 'Short', end: '' });

    const law = '前言\n  第三条    住房公积金应当用于职工购买住房  \n下一段';
    // The article number before the wide gap is left out. The passage itself ends at index 23, in
    // mid-sentence, yet the expected text continues to the end of that line.
    assert.equal(pdfSearchText(law, { offset: 3, length: 20 }), '住房公积金应当用于职工购买住房');
    // A passage this short gives no search text rather than a vague one.
    assert.equal(pdfSearchText('a b c', { offset: 0, length: 5 }), '');
    assert.equal(pdfPageOf('Seen on page 12, and page 13', { offset: 0 }), 12);
    // Form feeds take precedence over a page number written in the text. Offset 3 is the line
    // break just before the first form feed and already counts as page 2.
    assert.equal(pdfPageOf('One\n\fTwo, see page 12\n\fThree', { offset: 3 }), 2);
  });

  await assert.case('cite-titles', () => {
    const titles = new Map([
      ['k_1', 'sea/《Tides》：3~7'],
      ['k_2', 'Moon'],
      ['k_gone', ''],
    ]);
    const written = (text: string) => toInlineCites(text, ({ id }) => titles.get(id)).body;
    // Neighbouring references are joined with 、 and lose the space before them. The title k_1 is
    // reduced to its 《》 part, Moon gains the marks, and an empty title removes its reference.
    assert.equal(written('Noon [sea/k_1#0] [sea/k_2]. Gone [sea/k_gone].'), 'Noon《Tides》、《Moon》. Gone.');
    assert.equal(written('- [sea/k_2]\n`[sea/k_2]` [1/3]'), '- 《Moon》\n`[sea/k_2]` [1/3]');
    // A longer run of tildes closes the fence, so only the reference after it is replaced.
    assert.equal(written('~~~\n[sea/k_2]\n~~~~\n[sea/k_2]'), '~~~\n[sea/k_2]\n~~~~\n《Moon》');

    const text = 'See [sea/k_1#4] or [yes/no].';
    // The position right after the closing bracket still belongs to the link.
    assert.deepEqual(linkAt(text, text.indexOf(']') + 1)?.passage, { kb: 'sea', chunkIdx: 4 });
    assert.equal(linkAt(text, text.indexOf('yes')), null);
  });

  await assert.case('cite-cards', () => {
    const [first, second] = [answer('1'), answer('2')];
    const question = { kind: 'user', content: '' } as ChatItem;
    const items: ChatItem[] = [question, first, question, second];
    placeCiteCard(items, card('k_1'), first);
    placeCiteCard(items, card('k_2'), second);
    assert.deepEqual(items.map(({ kind }) => kind).join(' '), 'user assistant citations user assistant citations');
    const official: CitationsItem = {
      kind: 'citations',
      items: [card('k_2', { title: '' }), card('k_3')],
      open: false,
    };
    items.push(official);
    // Seven items become six: the official card takes the place of the provisional one for k_2,
    // while the card of the earlier answer stays.
    settleCiteCards(items);
    assert.deepEqual([items.length, official.items.map(({ title }) => title)], [6, ['k_2', 'k_3']]);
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
    const chunks = [{ offset: 0, length: 4, heading: '' }];
    // Only sea/k_1 can be read. The two error texts differ so that the last assertion can tell
    // which failure was reported.
    const inv = async ({ kb, id }: { kb: string; id: string }) => {
      asked.push(`${kb}/${id}`);
      if (kb === 'sea' && id === 'k_1') return { entry, chunks };
      throw new Error(kb === 'sea' ? 'No such entry' : `Knowledge base not found: ${kb} (use list)`);
    };
    const api = { inv } as unknown as Pick<KnowledgeApi, 'inv'>;
    const entries = createCitedEntries({ api, kbId: { value: 'sea' }, kbs: { value: [{ id: 'sea' }] } });
    // All three lookups start before any has finished, so they must share one pending read. Chunk
    // 9 does not exist and falls back to the whole entry, with no chunk in its ref.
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
    assert.deepEqual(asked, ['see/k_1', 'sea/k_1'], 'passages of one entry read it once');

    // Neither base has k_2, and the error about the base that was asked for has to win over the
    // one from the fallback.
    const failure = await entries.resolveCiteCard({ kb: 'see', id: 'k_2' }).catch((error: Error) => error.message);
    const tr = createTr({ lang: 'en' });
    assert.equal(localizeCiteError(String(failure), tr), tr('kbNotFound', { kb: 'see' }));
  });
};
