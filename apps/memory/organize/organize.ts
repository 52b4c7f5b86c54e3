import { computed, reactive, ref, shallowRef, watch } from 'vue';
import { asRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Browser } from '../memory/browser.ts';
import type { Editing } from '../memory/editing.ts';
import type { Library } from '../memory/library.ts';
import type { Text } from '../texts/texts.ts';
import { type Artifact, ARTIFACTS_DIR, isPage } from './artifacts.ts';
import { validateMapHtml } from './map-check.ts';
import { buildOrganizePrompt, type Extras, organizeScope, wordsFor } from './prompts.ts';
import { createRunner, newRun, type Run } from './run.ts';

const EXTRAS_KEY = 'ostrel.memory.orgExtras';
const NOTICE_MAX = 120;

/** What stands in the place of the detail. */
type Screen = 'detail' | 'sheet' | 'run' | 'history';

export type Organize = ReturnType<typeof createOrganize>;

/** Has the agent organize the memory, and keeps what its runs have made. */
export function createOrganize(shell: Shell, t: Text, library: Library, browser: Browser, editing: Editing) {
  const { os } = shell;
  const runner = createRunner(shell, t);
  const screen = ref<Screen>('detail');
  const run = shallowRef<Run | null>(null);
  const extras = reactive<Extras>({ map: true, image: false });
  const notes = ref('');
  /** The page that is being written anew. */
  const repairing = ref('');

  const isRunning = computed(() => run.value?.state === 'running');
  const scope = computed(() =>
    organizeScope(browser.selected.value, wordsFor(os.lang), (id) => browser.groupLabel(id)),
  );

  async function show(next: Screen): Promise<boolean> {
    if (!(await editing.mayLeave())) return false;
    screen.value = next;
    return true;
  }

  function announce({ scopeLabel, cancelled, error, text }: Run): void {
    const common = { category: 'app', channel: 'toast', source: 'memory' } as const;
    if (cancelled) os.notify(t('organizeCancelled'), scopeLabel, { ...common, type: 'info' });
    else if (error) os.notify(t('organizeFailed'), error, { type: 'error' });
    else os.notify(t('organizeDone'), text.slice(0, NOTICE_MAX) || scopeLabel, { ...common, type: 'success' });
  }

  function abort(): void {
    if (run.value && isRunning.value) runner.abort(run.value);
  }

  /** The end of a run takes the screen, but not from a text that is being edited: then it waits for that to end. */
  let isEndWaiting = false;
  function showEnd(): void {
    isEndWaiting = editing.editor.value !== null;
    if (!isEndWaiting) screen.value = 'run';
  }
  watch(editing.editor, (editor) => {
    if (!editor && isEndWaiting) showEnd();
  });

  return {
    screen,
    run,
    extras,
    notes,
    scope,
    repairing,
    isRunning,

    /** Only one run at a time: while one goes on, it is shown instead. */
    async openSheet(): Promise<void> {
      if (isRunning.value) {
        await show('run');
        return;
      }
      if (screen.value === 'sheet' || !(await show('sheet'))) return;
      notes.value = '';
      Object.assign(extras, loadExtras());
    },

    async start(): Promise<void> {
      if (isRunning.value || screen.value !== 'sheet') return;
      saveExtras(extras);
      const prompt = buildOrganizePrompt(scope.value, extras, notes.value, wordsFor(os.lang));
      const current = newRun(scope.value.label, t('organizing'));
      run.value = current;
      isEndWaiting = false;
      screen.value = 'run';
      await runner.start(current, prompt);
      await library.refresh();
      showEnd();
      announce(current);
    },
    abort,
    /** This window answers for the changes of its run, which couldn't go on without it. */
    async mayClose(): Promise<boolean> {
      if (!(await editing.mayLeave()) || (isRunning.value && !(await os.confirm(t('closeRunning'))))) return false;
      abort();
      return true;
    },

    async openHistory(): Promise<void> {
      if (isRunning.value && screen.value === 'run') return;
      await show('history');
    },
    openArtifactsDir: () => os.open('files', { reveal: ARTIFACTS_DIR }),
    close(): void {
      screen.value = 'detail';
    },

    /** An old page may fail the check. The agent writes it anew only when the user wants that. */
    async openArtifact(artifact: Artifact): Promise<void> {
      if (isPage(artifact) && !isRunning.value && !repairing.value) {
        const page = await os.readText(artifact.path).catch(() => null);
        const isFaulty = page !== null && !validateMapHtml(page).ok;
        if (isFaulty && (await os.confirm(t('askRepair', { name: artifact.name })))) {
          repairing.value = artifact.path;
          const say = (title: string) => os.setStatus({ state: 'working', title });
          const problem = await runner.repairMap(artifact, say, null).catch(() => '');
          os.setStatus(null);
          repairing.value = '';
          if (problem) os.notify(t('orgMapFixFailed'), problem, { type: 'error' });
        }
      }
      const { path, name } = artifact;
      os.open('preview', { path, name, dedupe: path });
    },
  };
}

function loadExtras(): Extras {
  try {
    const { map, image } = asRecord(JSON.parse(localStorage.getItem(EXTRAS_KEY) ?? '{}'));
    return { map: map !== false, image: image === true };
  } catch {
    return { map: true, image: false };
  }
}

function saveExtras({ map, image }: Extras): void {
  try {
    localStorage.setItem(EXTRAS_KEY, JSON.stringify({ map, image }));
  } catch {
    // A full or closed storage only forgets the choice.
  }
}
