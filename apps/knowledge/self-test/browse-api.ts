// The controllers of a window, from its bases to its menus, driven as a user drives them.

import { describeCapabilities, labelKbRetriever, labelKbStore } from '../bases/capabilities.ts';
import { formatSyncErrors, summarizeSyncReport } from '../bases/sync-report.ts';
import { guessModality, isOfficeFileName, normalizeSourceDir } from '../browsing/rules/files.ts';
import { tabTitleOf } from '../browsing/rules/tabs.ts';
import { pickVisibleTags } from '../browsing/rules/tags.ts';
import { parentClickAction } from '../browsing/rules/tree-click.ts';
import { invokeDeltaText } from '../data/knowledge-api.ts';
import { isOfCategory, type Persona, personaCategories, personaPurposeTags } from '../personas/persona.ts';
import { proposedPersonaName } from '../personas/persona-form.ts';
import {
  buildPersonaSkillContent,
  buildPersonaSkillFile,
  buildPersonaSkillPrompt,
  personaHelpPrompts,
  personaSkillHeadings,
  personaSkillId,
  personaSkillPath,
} from '../personas/skill-text.ts';
import type { StandInEntry } from './stand-in-base.ts';
import { keysAsTexts, openStandInWindow, standInEvent, type StandInWindow } from './stand-in-window.ts';
import type { Suite } from './suite.ts';

/** Runs a case in a window that is closed whatever comes of it. */
async function inWindow(
  bases: Readonly<Record<string, readonly StandInEntry[]>>,
  options: Parameters<typeof openStandInWindow>[1],
  work: (window: StandInWindow) => Promise<void>,
): Promise<void> {
  const window = openStandInWindow(bases, options);
  try {
    // Loads the list of bases first, so that a case can begin with `selectKb`.
    await window.browse.refreshKbs();
    await work(window);
  } finally {
    window.close();
  }
}

/**
 * The body "saved" is what the tab cases expect to see again once typed text is discarded.
 */
const notes = (...ids: string[]): StandInEntry[] => ids.map((id) => ({ id, body: 'saved' }));

/**
 * Cases are awaited in turn, and those that need a window open a new one from their own entries.
 * Texts are compared by key, such as "closeTab", rather than by wording.
 */
export const selfTestBrowseApi: Suite = async ({ assert }) => {
  await assert.case('browse-helpers', () => {
    // The row k1 is the open document but not the open folder, which is k2. So a text row just
    // folds or unfolds, while a folder row also has to be opened. The results come in the order
    // text open, text closed, folder open, folder closed.
    const clicks = ['text', 'folder'].flatMap((modality) =>
      [true, false].map((open) => parentClickAction({ id: 'k1', modality, open }, { entryId: 'k1', folderId: 'k2' })),
    );
    assert.deepEqual(clicks, ['collapse', 'expand', 'open', 'expand-open']);
    // Upper case and a Windows path make no difference, but a bare "docx" has no extension, and
    // the older "doc" does not count.
    assert.deepEqual(['A.XLSX', 'c:\\x\\b.pptm', 'docx', 'a.doc'].map(isOfficeFileName), [true, true, false, false]);
    assert.deepEqual(['./docs/sub/', '.\\docs\\sub\\'].map(normalizeSourceDir), ['docs/sub', 'docs/sub']);
    assert.deepEqual(['a.WEBM', 'a.Yml', 'readme'].map(guessModality), ['audio', 'code', 'text']);
    const tags = Object.entries({ a: 1, b: 5, c: 3 }).map(([name, count]) => ({ name, count }));
    // With a taken out, b (5) and c (3) are left; a limit of 1 shows b, the more frequent, and
    // reports 1 more.
    const { visible, more } = pickVisibleTags(tags, ['a'], 1);
    assert.deepEqual([visible.map(({ name }) => name), more], [['b'], 1]);

    // Reports are untyped data: the "x" adds nothing to the sum, missing counters become 0, and
    // error entries that are blank or not text are dropped.
    const report = [{ created: 2, failed: 1, errors: ['a.md: EPERM', '', 3] }, { created: 'x' }];
    assert.deepEqual(summarizeSyncReport(report), { created: 2, updated: 0, skipped: 0, removed: 0, failed: 1 });
    assert.deepEqual([formatSyncErrors(report), formatSyncErrors('none')], [['a.md: EPERM'], []]);
    assert.deepEqual([{ text: 'a' }, 'b', {}].map(invokeDeltaText), ['a', 'b', '']);
    // An empty store name means the local one, just like sqlite; an unknown name gets an empty
    // label.
    assert.deepEqual(['', 'sqlite', 's3'].map(labelKbStore), ['storeLocal', 'storeLocal', '']);
    assert.deepEqual(['bm25', 'x'].map(labelKbRetriever), ['retrieverKeyword', '']);
    assert.deepEqual([tabTitleOf(null), tabTitleOf({ title: 'A' })], ['', 'A']);
  });

  await assert.case('pdf-ocr', () =>
    inWindow({ kb1: [{ id: 'e1', source: 'scan.pdf', attachments: ['scan.pdf'] }] }, {}, async (window) => {
      const { browse, editor, upkeep, tool, notices } = window;
      await browse.selectKb('kb1');
      await browse.openEntry('e1');
      const scan = editor.document.value;
      assert.ok(scan && editor.reading.canRecognize.value);
      // Narrows `scan` for the lines below, which use it without further checks.
      if (!scan) return;
      // Each line holds the tool's answer, then the title and the body of the notice it must lead
      // to. Pages that remain do not keep a run from counting as done, and a hint from the tool
      // becomes the body. In the reasons for skipping, a count of 0 is passed over, so
      // "unavailable: 1" decides.
      const outcomes = [
        [{ attempted: 1, remaining: 5 }, 'ocrDone', ''],
        [{ attempted: 1, truncated: 1, maxPages: 50 }, 'ocrPartial', ''],
        [{ attempted: 1, failedPages: 2 }, 'ocrPageFailed', ''],
        [{ attempted: 1, failed: 1, hint: 'Install it' }, 'ocrNoText', 'Install it'],
        [{ attempted: 0, skipped: 1, skipHint: 'Has text' }, 'ocrSkipped', 'Has text'],
        [{ attempted: 0, skippedReasons: { body: 0, unavailable: 1 } }, 'ocrUnavailable', 'ocrUnavailableHint'],
        [{ attempted: 0 }, 'ocrNone', ''],
      ] as const;
      for (const [ocr, title, body] of outcomes) {
        tool.answers.reindex = { result: { ocr } };
        // Replaces the stored entry behind the window's back. The text can reach `scan.entry` only
        // if `recognize` reads the entry again and updates the document that is already open.
        tool.put('kb1', { ...scan.entry, body: `Read by ${title}` });
        await upkeep.recognize(scan);
        assert.deepEqual(notices.at(-1)?.slice(0, 2), [title, body]);
        assert.equal(scan.entry.body, `Read by ${title}`);
      }
      assert.deepEqual(tool.sent('reindex', 'id', 'ocr', 'extractSheets')[0], ['e1', true, '']);
    }),
  );

  await assert.case('browse-api', () =>
    inWindow({ kb1: [...notes('p', 'q'), { id: 'e1', parentId: 'p' }] }, {}, async (window) => {
      const { browse, editor, menus, tool, notices, answers } = window;
      const providers = { store: '', retrievers: ['bm25'], embedder: '' };
      // No embedder is named in the first and the last call; the reported error is what turns
      // "off" into "error".
      const embedder = (embedderOf: string, ...errors: string[]) =>
        describeCapabilities({ providers: { ...providers, embedder: embedderOf }, errors }, keysAsTexts).capsEmbedder;
      assert.deepEqual(
        [embedder('', 'embedder:http'), embedder('http'), embedder('')],
        ['embedderError', 'embedderOn', 'embedderOff'],
      );

      await browse.selectKb('kb1');
      await browse.openEntry('e1');
      // Opening a document reads it with the track "view".
      assert.equal(tool.reads.findLast(({ action }) => action === 'get')?.track, 'view');
      assert.deepEqual([browse.openId.value, browse.page.value], ['e1', 'content']);
      await editor.openPage('history');
      assert.equal(browse.page.value, 'history');
      await editor.renameEntry('kb1', 'e1', 'Renamed');
      assert.equal(editor.document.value?.entry.title, 'Renamed');

      const rows = () => browse.tree.flatTree.value.map(({ key }) => key);
      // Opening e1 does not unfold its parent p, so e1 has no row until `revealInTree` opens the
      // way to it and puts the focus there.
      assert.deepEqual(rows(), ['e:p', 'e:q']);
      await browse.revealInTree();
      assert.deepEqual([rows(), browse.actions.treeFocusKey.value], [['e:p', 'e:e1', 'e:q'], 'e:e1']);
      assert.deepEqual(browse.ancestorsOf('e1'), [{ id: 'p', title: 'p' }]);

      menus.createMenu(standInEvent, 'p');
      assert.deepEqual(window.menuLabels().slice(-2), ['import · importPickFiles', 'import · importPickFolder']);
      // Each pair is the answer to the prompt and the request expected from it. Blanks around the
      // address are trimmed; a cancelled prompt and an ftp address send nothing.
      const links = [
        [
          ['https://a.b', ''],
          ['https://a.b', 'q', ''],
        ],
        [
          [' https://a.b ', 'Sea'],
          ['https://a.b', 'q', 'Sea'],
        ],
        [null, undefined],
        [['ftp://a.b', ''], undefined],
      ] as const;
      for (const [answer, sent] of links) {
        answers.prompt = answer;
        // The count tells a link that sent nothing from the request of the link before, which
        // would still be the last one.
        const before = tool.changes.length;
        await browse.newLink('q');
        assert.deepEqual(
          tool.changes.length > before ? tool.sent('ingest', 'url', 'parent', 'title').at(-1) : undefined,
          sent,
        );
      }
      // This notice comes from the ftp address, the last answer in the list.
      assert.equal(notices.at(-1)?.[2], 'error');
      // A page taken in is opened, and the two answers that sent nothing left it open.
      assert.match(browse.openId.value, /^page/);
    }),
  );

  await assert.case('drop-in-list', () => {
    const entries = [{ id: 'fold', modality: 'folder' }, ...['a', 'b'].map((id) => ({ id, parentId: 'fold' }))];
    return inWindow({ kb1: entries }, {}, async ({ browse, tool }) => {
      await browse.selectKb('kb1');
      await browse.openFolderTab('fold');
      await browse.list.reloadList();
      // The tree has not loaded what lies in the folder.
      await browse.moving.drop([{ id: 'b' }], 'a', 'before');
      // The drop names just the neighbour a; the parent "fold" has to be worked out from where a
      // lies.
      assert.deepEqual(tool.sent('move', 'id', 'parent', 'before'), [['b', 'fold', 'a']]);
    });
  });

  await assert.case('browse-fav-kb', () => {
    // The day sets the order: favorites are stored oldest first here, yet must come out newest
    // first, so a2 (day 2) stands before a1 (day 1).
    const dated = (id: string, day: number) => ({ id, updatedAt: `2026-10-0${day}T10:00:00.000Z` });
    const bases = { kba: [dated('a1', 1), dated('a2', 2)], kbb: [dated('b1', 5), dated('b2', 3)] };
    const stored = { 'kba.fav': ['a1', 'a2'], 'kbb.fav': ['b2', 'b1'] };
    return inWindow(bases, { stored }, async ({ browse }) => {
      const favorites = () => browse.metas.favoriteDocs.value.map(({ id }) => id);
      await browse.selectKb('kba');
      await browse.setView('favorites');
      assert.deepEqual(favorites(), ['a2', 'a1']);
      await browse.selectKb('kbb');
      // What was known of the first base's documents must be gone, or its favorites could show up
      // in the second.
      assert.equal(browse.findMeta('a1'), undefined);
      assert.deepEqual(favorites(), ['b1', 'b2']);
    });
  });

  await assert.case('fav-removed-on-delete', () => {
    const entries = [{ id: 'a' }, { id: 'b' }, { id: 'p' }, { id: 'c', parentId: 'p' }];
    const options = { stored: { 'kb1.fav': ['a', 'c', 'b'] }, answers: { confirm: true } };
    return inWindow({ kb1: entries }, options, async ({ browse, storage }) => {
      await browse.selectKb('kb1');
      // Another window has added one meanwhile.
      storage.stored['kb1.fav'] = ['a', 'c', 'b', 'p'];
      browse.selection.setSel(['entry:a']);
      await browse.deleteSelection();
      assert.ok(!browse.isFav('a') && !browse.findMeta('a'));
      browse.selection.setSel(['entry:p', 'entry:b']);
      await browse.deleteSelection();
      await browse.metas.load();
      // Nothing may be left: p was added by the other window, so the stored list has to be
      // consulted, and c was not selected but goes with its parent p.
      assert.deepEqual([storage.stored['kb1.fav'], browse.metas.favoriteDocs.value], [[], []]);
    });
  });

  await assert.case('doc-tabs', async () => {
    const entries = [
      ...notes('a', 'b', 'c', 'n1', 'dest'),
      { id: 'inner', parentId: 'a' },
      { id: 'fold', modality: 'folder' },
    ];
    // The statistics were the active tab when the base was last left, so choosing the base must
    // bring that view back.
    const stored = { 'kb1.openTabs': { active: 'pin:stats', tabs: [{ kbId: 'kb1', kind: 'stats' }] } };
    await inWindow({ kb1: entries, kb2: notes('k2') }, { stored, answers: { confirm: true } }, async (window) => {
      const { browse, menus, tool, tabs, storage, state, menuLabels, choose } = window;
      const { openEntry, tabs: strip, moving } = browse;
      const inNewTab = (id: string) => openEntry(id, null, { newTab: true });
      await browse.selectKb('kb1');
      assert.equal(browse.view.value, 'stats');
      await browse.closing.closeTab('pin:stats');

      // A document takes the place of the last one, and each has one tab at most.
      await openEntry('a');
      await inNewTab('b');
      await openEntry('c');
      await inNewTab('a');
      await openEntry('c');
      // Step by step: a; then a, b; c takes the place of b; a and c then just become active again,
      // as both have a tab.
      assert.deepEqual([tabs(), strip.activeTabKey.value], [['a', 'c'], 'kb1/c']);

      await inNewTab('b');
      // Fails with the id in the message when the tab is missing, instead of handing undefined to
      // the menu.
      const tabOf = (id: string) => strip.of('kb1', id) ?? assert.ok(false, `no tab ${id}`);
      menus.tabMenu(standInEvent, tabOf('c') as never);
      assert.deepEqual(menuLabels('close'), [
        'closeTab',
        'closeTabsLeft',
        'closeTabsRight',
        'closeOtherTabs',
        'closeAllTabs',
      ]);
      assert.deepEqual(menuLabels('openHow'), ['openInNewWindow']);
      // The strip is a, c, b at this point, so closing to the left of c drops a, and closing the
      // others drops b.
      await choose('close', 'closeTabsLeft');
      assert.deepEqual(tabs(), ['c', 'b']);
      await choose('close', 'closeOtherTabs');
      assert.deepEqual(tabs(), ['c']);

      // A look at the statistics gives the document back.
      await browse.setView('stats');
      assert.deepEqual(tabs(), ['c', 'stats']);
      await browse.setView('stats');
      assert.deepEqual([tabs(), browse.view.value, browse.openId.value], [['c'], 'browse', 'c']);
      await browse.openTagList('原文');
      // Asking for the same tag again must not add a second list tab.
      await browse.openTagList('原文');
      assert.deepEqual([tabs(), browse.tabLabel(strip.active.value as never)], [['c', 'list'], 'filterTags: 原文']);
      // The key of a list tab is made of the kind, the base and the tag.
      await browse.closing.closeTab('list:kb1:原文');

      menus.entryMenu(standInEvent, { id: 'a', title: 'a' });
      const items = ['newChildDoc', 'addToChat', 'rename', 'moveTo', 'fav', 'openHow', 'menuView', 'menuAi', 'del'];
      assert.deepEqual([menuLabels(), menuLabels('menuAi')], [items, ['createPersona', 'enrich']]);
      const kinds = ['newEntry', 'newFolder', 'newCanvas', 'newWord', 'newExcel', 'newPpt'];
      assert.deepEqual(menuLabels('newChildDoc').slice(0, 6), kinds);
      // The new file gets its parent from the entry the menu was opened on, and `blank` names the
      // kind of file to start from.
      await choose('newChildDoc', 'newWord');
      assert.deepEqual(tool.sent('create', 'title', 'modality', 'parent', 'blank'), [
        ['untitledWord', 'document', 'a', 'docx'],
      ]);
      assert.equal(browse.openId.value, 'new1');
      browse.selection.setSel(['entry:b', 'entry:fold', 'entry:a']);
      // The menu is opened on a row within the selection, so it acts on the three selected rows.
      // The folder is left out when they open in tabs.
      menus.entryMenu(standInEvent, { id: 'fold' });
      await choose('openInNewTab');
      assert.deepEqual(tabs(), ['c', 'new1', 'b', 'a']);

      // Nothing goes into itself, and a batch moves as a whole or not at all.
      await browse.actions.revealEntry('inner');
      await moving.drop([{ id: 'a' }], 'inner', 'into');
      // Only a would end up inside itself, but dest must stay where it is as well.
      await moving.drop([{ id: 'a' }, { id: 'dest' }], 'inner', 'after');
      assert.deepEqual(tool.sent('move', 'id'), []);
      // To keep the order of the batch, b goes after dest and c then goes after b, not after dest
      // again.
      await moving.drop([{ id: 'b' }, { id: 'c' }], 'dest', 'after');
      await moving.drop([{ id: 'inner' }], 'dest', 'into');
      // An empty target stands for the top level, so inner is sent with an empty parent.
      await moving.drop([{ id: 'inner' }], '', 'before');
      assert.deepEqual(tool.sent('move', 'id', 'parent', 'after'), [
        ['b', '', 'dest'],
        ['c', '', 'b'],
        ['inner', 'dest', ''],
        ['inner', '', ''],
      ]);

      // Each base keeps its tabs, but for those of documents that are gone.
      await browse.selectKb('kb2');
      assert.deepEqual(tabs(), []);
      await openEntry('k2');
      // Goes straight to the tool, past the window, so the tab of b is still stored when the first
      // base is chosen again.
      await tool.invoke('', { action: 'remove', target: 'entry', kb: 'kb1', id: 'b' });
      await browse.selectKb('kb1');
      assert.deepEqual(tabs(), ['c', 'new1', 'a']);
      assert.match(JSON.stringify(storage.stored['kb2.openTabs']), /"id":"k2"/);
      assert.equal(state.kbMeta.value?.id, 'kb1');
    });

    const persona = (name: string, roleId: string, purpose: string) =>
      ({ name, roleId, role: roleId, purpose }) as Persona;
    const personas = [persona('A', 'expert', '问答、写作'), persona('B', 'advisor', '分析')];
    assert.deepEqual(
      personaCategories(personas).map(({ id }) => id),
      ['expert', 'advisor'],
    );
    assert.equal(personas.filter((one) => isOfCategory(one, 'expert')).length, 1);
    assert.deepEqual(personas.slice(0, 1).flatMap(personaPurposeTags), ['问答', '写作']);
    // The role is not repeated when the subject already ends with it, and Latin words are joined
    // with a space.
    const names = [
      ['手册', '专家'],
      ['手册专家', '专家'],
      ['Guide', 'Expert'],
    ] as const;
    assert.deepEqual(
      names.map(([subject, role]) => proposedPersonaName(subject, role)),
      ['手册专家', '手册专家', 'Guide Expert'],
    );
    // A draft as a model may send it: fenced, with front matter and a list of example requests
    // ahead of the first heading. The requests lose their numbers, dashes and quotes, and the
    // fourth is not taken. The content starts at the heading, without what stood before it.
    const draft =
      '```markdown\n---\nname: x\n---\n帮你做：\n\n1. 一句\n- 两句\n「三句」\n四句\n\n## 角色与口吻\nCalm.\n```';
    assert.deepEqual(personaHelpPrompts(draft), ['一句', '两句', '三句']);
    assert.equal(buildPersonaSkillContent({ name: 'x', draft }), '## 角色与口吻\nCalm.');
    // Without a draft the sections are made up from the purpose, whose text lands under its own
    // heading.
    assert.match(
      buildPersonaSkillContent({ name: 'x', purpose: '问答', purposeIds: ['qa'] }),
      /^# x\n\n## 角色与口吻\n[^]+## 回答方式\n问答/,
    );
    // Four pieces mean that the placeholder occurs three times, as many as the requests read back
    // from the draft above.
    assert.equal(buildPersonaSkillPrompt().split('<one sentence>').length, 4);
    assert.deepEqual(personaSkillHeadings(['qa', 'explain', 'custom'], '结果形态').slice(3), ['回答方式', '结果形态']);
    const file = buildPersonaSkillFile({ name: 'true', description: 'a: b', content: ' x ' });
    // The quotes matter in YAML: a bare true would be read as a boolean, and "a: b" as a mapping.
    // The content is trimmed and ends with one line break.
    assert.equal(file, '---\nname: "true"\ndescription: "a: b"\n---\n\nx\n');
    // A name without a usable character gives an empty id. The folder in the path has the same
    // stem as the id, without its ending.
    assert.deepEqual(
      [personaSkillId('Writer', 'docs'), personaSkillId('-.', 'docs'), personaSkillPath('Writer')],
      ['persona-w-r-i-t-e-r-2idxcp', '', '~/.ostrel/skills/persona-w-r-i-t-e-r/SKILL.md'],
    );
  });

  await assert.case('selected-and-hidden', () => {
    const entries = [{ id: 'p' }, { id: 'a', parentId: 'p' }, { id: 'b', parentId: 'p' }, { id: 'q' }];
    return inWindow({ kb1: entries }, {}, async ({ browse: { actions, selection, tree, selectKb } }) => {
      // Clicks with Ctrl held, which adds to the selection. A row that is folded away is not
      // found, and then nothing is clicked.
      const pick = (id: string) => {
        const row = tree.flatTree.value.find(({ key }) => key === `e:${id}`);
        return row && actions.onTreeClick({ ctrlKey: true } as MouseEvent, row);
      };
      await selectKb('kb1');
      await actions.revealEntry('a');
      await pick('a');
      await pick('b');
      assert.deepEqual(selection.selectedIds.value, ['a', 'b']);
      await tree.toggleTreeFold();
      await pick('q');
      // Folding hid a and b. They must drop out of the selection, or an action on q would also
      // reach rows that nobody can see.
      assert.deepEqual(selection.selectedIds.value, ['q']);
      tree.switchMode();
      // The selected q has no row in the other tree, so nothing may stay selected there.
      selection.ensureRowSelected('');
      assert.deepEqual(selection.selectedIds.value, []);
    });
  });

  await assert.case('tree-fold', () => {
    // Three levels, p over c over g, with g tagged by a group and by its subgroup. The same
    // document therefore appears under different keys: "e:" in the tree of entries, "t:" with the
    // tag in the tree of tags.
    const chain = [{ id: 'p' }, { id: 'c', parentId: 'p' }, { id: 'g', parentId: 'c', tags: ['A', 'A/B'] }];
    return inWindow({ kb1: chain, kb2: [] }, {}, async ({ browse, storage }) => {
      const { tree, actions } = browse;
      const rows = () => tree.flatTree.value.map(({ key }) => key);
      const click = (key: string) => {
        const row = tree.flatTree.value.find((one) => one.key === key);
        return row && actions.onTreeOpen(row);
      };
      // With no base chosen there are no rows, which counts as folded.
      assert.ok(tree.treeAllCollapsed.value);
      await browse.selectKb('kb1');
      assert.deepEqual(rows(), ['e:p']);
      // Unfolds one level and no more: c appears, g does not, and only p is stored as open.
      await tree.toggleTreeFold();
      assert.deepEqual([rows(), storage.stored['kb1.treeOpen']], [['e:p', 'e:c'], ['p']]);
      // Row 1 is c, the child of p.
      await tree.toggleNode(tree.flatTree.value[1] as never);
      assert.deepEqual(rows(), ['e:p', 'e:c', 'e:g']);

      // The first click opens the document, the next ones fold and unfold it by one level.
      await click('e:p');
      assert.deepEqual([browse.openId.value, rows()], ['p', ['e:p', 'e:c', 'e:g']]);
      await click('e:p');
      assert.deepEqual(rows(), ['e:p']);
      await click('e:p');
      // Although c was unfolded before, g stays away: folding p has folded what lies below it too.
      assert.deepEqual(rows(), ['e:p', 'e:c']);
      await browse.selectKb('kb2');
      await browse.selectKb('kb1');
      // The unfolded rows were stored with the base, so they survive a visit to another one.
      assert.deepEqual(rows(), ['e:p', 'e:c']);

      tree.switchMode();
      assert.deepEqual(rows(), ['g:A']);
      await tree.toggleTreeFold();
      // Unfolding by the button shows the subgroup but no documents; those come with a click on a
      // group.
      assert.deepEqual(rows(), ['g:A', 'g:A/B']);
      await click('g:A/B');
      assert.deepEqual(rows(), ['g:A', 'g:A/B', 't:A/B:g']);
      // It was unfolded without its documents, which come first.
      await click('g:A');
      // The click brings the documents of A, placed after its subgroup, and folds A/B again. The
      // next click folds A itself.
      assert.deepEqual(rows(), ['g:A', 'g:A/B', 't:A:g']);
      await click('g:A');
      assert.deepEqual(rows(), ['g:A']);
    });
  });

  await assert.case('refresh-kb-once', () =>
    inWindow({ kb1: notes('a') }, {}, async ({ browse, tool, state }) => {
      await browse.selectKb('kb1');
      // Lists the reads of bases, with "all" for a read that names none, so that an unwanted read
      // of the whole list would show.
      const asked = () => tool.reads.filter(({ target }) => target === 'kb').map(({ kb = 'all' }) => kb);
      // Forgets the reads made while the base was being opened.
      tool.reads.length = 0;
      tool.put('kb1', { id: 'b' });
      await browse.refreshAll();
      // A single read has to bring the new count: a, and b, which was stored without telling the
      // window.
      assert.deepEqual([asked(), state.kbMeta.value?.entries], [['kb1'], 2]);
      // A base that was made elsewhere is the only one that is read.
      browse.applyKnowledgeChange({ e: 'knowledge_changed', kb: 'kb-new', kind: 'kb' });
      // Nothing is awaited in between, so the read must be sent before `applyKnowledgeChange`
      // returns.
      assert.deepEqual(asked(), ['kb1', 'kb-new']);
    }),
  );

  await assert.case('tab-keep', () =>
    inWindow({ kb1: notes('a', 'b', 'c'), kb2: [] }, { answers: { choose: 'cancel' } }, async (window) => {
      const { browse, editor, tabs, questions, answers, type, drafts } = window;
      // Also false for a document that has no tab at all.
      const isUnsaved = (id: string) =>
        browse.tabs.openTabs.value.some((tab) => tab.id === id && browse.closing.tabUnsaved(tab));
      await browse.selectKb('kb1');
      await browse.openEntry('a');
      type('a', 'typed');
      // An unsaved document keeps its tab and its text, and nobody is asked.
      await browse.openEntry('b');
      // Had a been unchanged, b would have taken its tab; typed text makes b open beside it.
      assert.deepEqual([tabs(), isUnsaved('a'), isUnsaved('b'), questions], [['a', 'b'], true, false, []]);
      await browse.activateTab('kb1/a');
      assert.equal(editor.document.value?.body, 'typed');

      // Other pages show what is stored, and another base takes the tabs away.
      assert.ok(!(await editor.openPage('history')) && browse.page.value === 'content');
      assert.ok(!(await browse.selectKb('kb2')) && browse.kb.value?.id === 'kb1');
      await browse.closing.closeTab('kb1/b');
      // The two refused steps asked once each; closing the unchanged b asked nothing.
      assert.equal(questions.length, 2);
      await editor.renameEntry('kb1', 'a', 'New name');
      // A rename is stored at once and must reach the form without overwriting the typed body.
      assert.deepEqual([editor.document.value?.form.title, editor.document.value?.body], ['New name', 'typed']);
      answers.choose = 'discard';
      assert.ok(await editor.openPage('history'));
      // Discarding puts the stored body back and removes the stored draft as well, or it would
      // return the next time the base is opened.
      assert.ok(!isUnsaved('a') && editor.document.value?.body === 'saved');
      assert.equal(await drafts.read('kb1', 'a'), null);
      // A page that is asked for again gives back the one before.
      for (const [asked, shown] of [
        ['related', 'related'],
        ['related', 'history'],
        ['history', 'content'],
      ] as const) {
        // The loop begins on the history page opened above, which is why the second "related"
        // leads back to it and "history" then to the content.
        await editor.togglePage(asked);
        assert.equal(browse.page.value, shown);
      }
    }),
  );

  await assert.case('tab-close-holds-draft', () =>
    inWindow({ kb1: notes('a', 'b') }, { answers: { choose: 'cancel' } }, async (window) => {
      const { browse, menus, tabs, questions, type, choose } = window;
      await browse.selectKb('kb1');
      await browse.openEntry('a');
      type('a', 'typed');
      assert.ok(!(await browse.confirmCloseDocs()));
      await browse.closing.closeTab('kb1/a');
      menus.tabMenu(standInEvent, browse.tabs.active.value as never);
      await choose('close', 'closeAllTabs');
      // Closing the window, the tab and all tabs ask one question each, and a cancelled one leaves
      // the tab alone.
      assert.deepEqual([tabs(), questions], [['a'], ['choose', 'choose', 'choose']]);
    }),
  );

  await assert.case('draft-review-modality', () => {
    const modalities = { gw1: 'gongwen', txt1: 'text', pdf1: 'document' };
    const entries = Object.entries(modalities).map(([id, modality]) => ({ id, modality }));
    const ids = Object.keys(modalities);
    // The drafts differ in their id and title alone, so the modality of the entry must make the
    // difference.
    const draft = (id: string) => ({
      id,
      type: 'note',
      state: 'edit',
      title: id,
      body: 'Unsaved',
      updatedAt: 1,
      baseHash: '1',
    });
    // Drafts are stored as a list of ids and one record per id.
    const stored = Object.fromEntries([['kb1.draftIds', ids], ...ids.map((id) => [`kb1.draft.${id}`, draft(id)])]);
    return inWindow({ kb1: entries }, { stored }, async ({ browse, notices, tabs, storage }) => {
      await browse.selectKb('kb1');
      // The drafts of the gongwen and the text entry come back as unsaved tabs. The one of the
      // document entry gets no tab, and its record is removed.
      assert.deepEqual(tabs(), ['gw1', 'txt1']);
      assert.equal(browse.tabs.openTabs.value.filter(browse.closing.tabUnsaved).length, 2);
      assert.ok(!storage.stored['kb1.draft.pdf1'] && storage.stored['kb1.draft.gw1']);
      // One notice covers both restored drafts.
      assert.deepEqual(
        notices.map(([title]) => title),
        ['draftRestored'],
      );
    });
  });

  await assert.case('draft-of-deleted', () => {
    // Tags are one line of text in a draft, as typed, and must be split into a list when they are
    // sent.
    const typed = { title: 'Notice', body: 'Unsaved', tags: 'a, b', summary: 'Short', official: { issuer: 'Port' } };
    const draft = { id: 'gone', type: 'note', state: 'edit', updatedAt: 1, baseHash: '1', ...typed };
    const stored = { 'kb1.draftIds': ['gone'], 'kb1.draft.gone': draft };
    // The base has no entry "gone", so there is nothing to save the draft into; the answer "save"
    // must create a new document with all its fields.
    return inWindow({ kb1: [] }, { stored, answers: { choose: 'save' } }, async ({ browse, tool, storage }) => {
      await browse.selectKb('kb1');
      const [sent] = tool.sent('create', 'title', 'content', 'tags', 'summary', 'official');
      assert.deepEqual(sent, ['Notice', 'Unsaved', ['a', 'b'], 'Short', { issuer: 'Port' }]);
      // The draft has to go once it is stored as a document, or choosing the base again would
      // offer it a second time.
      assert.ok(!storage.stored['kb1.draft.gone']);
    });
  });
};
