import { reactive } from 'vue';
import { asRecord, asText } from '../../../src/common/json.ts';
import type { ToolCallView, ToolResultView } from '../../../src/common/history/rows.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { askToEnd } from '../../../web/app-kit/ask-to-end.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';
import { type Artifact, artifactAt, isPage } from './artifacts.ts';
import { validateMapHtml } from './map-check.ts';
import { buildMapFixPrompt, wordsFor } from './prompts.ts';

export const STEPS = ['scan', 'merge', 'archive', 'wrap'] as const;
const WRAP = STEPS.length - 1;
const FIX_ROUNDS = 2;

export interface ToolChip {
  id: string;
  name: string;
  path: string;
  /** It changes the memory itself. */
  writes: boolean;
  /** Null while the call runs. */
  ok: boolean | null;
}

/** One run of the agent over the memory, as far as it has come. */
export interface Run {
  scopeLabel: string;
  state: 'running' | 'done' | 'failed';
  error: string;
  progress: string;
  /** The step that is under way, from 0. */
  stepIndex: number;
  tools: ToolChip[];
  /** What the agent has said, and what it is saying. */
  text: string;
  buf: string;
  artifacts: Artifact[];
  writeCount: number;
  cancelled: boolean;
}

export const newRun = (scopeLabel: string, progress: string): Run =>
  reactive({
    scopeLabel,
    state: 'running',
    error: '',
    progress,
    stepIndex: 0,
    tools: [],
    text: '',
    buf: '',
    artifacts: [],
    writeCount: 0,
    cancelled: false,
  });

export function pushArtifact(run: Run, path: string, hint?: Artifact['kind']): void {
  const artifact = path ? artifactAt(path, hint) : null;
  if (artifact && !run.artifacts.some((known) => known.path === path)) run.artifacts.push(artifact);
}

export const toolLabel = ({ name, path }: ToolChip): string => {
  const file = path.split(/[\\/]/).at(-1);
  return file ? `${name} · ${file}` : name;
};

/** Runs prompts in the window's own session, so that the agent knows the earlier ones. */
export function createRunner({ os, reasonOf }: Shell, t: Text) {
  let sid = '';
  /** The turn that goes on has been told to stop. */
  let isInterrupted = false;

  function interrupt(): void {
    isInterrupted = sid !== '' && os.ws.send({ op: 'interrupt', sid });
  }

  /** Steps only go forward. */
  function setStep(run: Run, index: number): void {
    if (index <= run.stepIndex) return;
    run.stepIndex = index;
    run.progress = `${t(`orgStep_${STEPS[index] ?? 'wrap'}`)}…`;
  }

  function hearCall(run: Run, { id, name, path = '', preview }: ToolCallView): void {
    const writes = name === 'memory' && /^(?:add|replace|remove|write)$/.test(preview);
    run.tools.push({ id, name, path: name === 'write_file' ? path : '', writes, ok: null });
    run.progress = t('progressTools', { name });
    if (/^(?:llm|write_file)$/i.test(name)) setStep(run, WRAP);
  }

  function hearResult(run: Run, event: Pick<ToolResultView, 'callId' | 'ok' | 'file'>): void {
    const chip =
      run.tools.find(({ id, ok }) => ok === null && id === event.callId) ?? run.tools.findLast(({ ok }) => ok === null);
    if (!chip) return;
    chip.ok = event.ok;
    chip.path = event.file?.path || chip.path;
    const name = chip.name.toLowerCase();
    const known = run.artifacts.length;
    if (chip.path && event.ok) pushArtifact(run, chip.path, name === 'llm' ? 'image' : undefined);
    if (run.artifacts.length > known || name === 'llm') return setStep(run, WRAP);
    if (!/^(?:write_file|memory|edit_file)$/.test(name)) return;
    run.writeCount++;
    setStep(run, run.writeCount === 1 ? 1 : 2);
  }

  /** The end of a turn brings its final answer along, which may have been lost with the connection. */
  function hearAnswer(run: Run, answer: string): void {
    if (!answer || run.text.endsWith(answer)) return;
    run.text = [run.text, answer].filter(Boolean).join('\n\n');
    run.buf = '';
  }

  /** Whoever starts a run has agreed to its changes of the memory. A question is about the first call without a result. */
  function answersItself(run: Run, { id }: { id: string }): boolean {
    if (run.tools.find(({ ok }) => ok === null)?.name !== 'memory') return false;
    return os.ws.send({ op: 'confirm', sid, id, allow: true });
  }

  /** A question that came while the connection was lost is about a call that went unheard too. */
  function catchUp(run: Run, { history, pendingInteractions = [] }: EventFrame<'session'>): boolean {
    const [question] = pendingInteractions;
    if (question?.kind !== 'confirm') return false;
    for (const row of history.slice(history.findLastIndex(({ role }) => role === 'user') + 1)) {
      if (row.role === 'assistant') {
        const missed = row.toolCalls.filter((call) => !run.tools.some(({ id }) => id === call.id));
        for (const call of missed) hearCall(run, call);
      } else if (row.role === 'tool' && run.tools.some(({ id, ok }) => ok === null && id === row.callId)) {
        hearResult(run, row);
      }
    }
    return answersItself(run, question);
  }

  function hear(run: Run, event: EventFrame): unknown {
    sid = asText(asRecord(event).sid) || sid;
    // A wish to stop may have come before there was a turn, or while the connection was lost.
    if (event.e === 'turn_start') isInterrupted = false;
    if (run.cancelled && !isInterrupted) interrupt();
    switch (event.e) {
      case 'delta':
        run.buf += event.text;
        run.progress = t('progressDelta');
        break;
      case 'tool_calls':
        for (const call of event.calls) hearCall(run, call);
        break;
      case 'tool_result':
        hearResult(run, event);
        break;
      case 'assistant':
        run.text = [run.text, event.message.content].filter(Boolean).join('\n\n');
        run.buf = '';
        if (event.message.toolCallCount === 0) setStep(run, WRAP);
        break;
      case 'confirm':
        return answersItself(run, event);
      case 'session':
        return catchUp(run, event);
      default:
        break;
    }
    return false;
  }

  const ask = async (prompt: string, run: Run | null) => {
    const result = await askToEnd(os, prompt, {
      sid,
      reportError: false,
      onEvent: (event) => {
        if (run) return hear(run, event);
        sid = asText(asRecord(event).sid) || sid;
        return false;
      },
    });
    sid = result.sid;
    return result;
  };

  /** Has the agent write a page anew until it is as it should be, and says what is still wrong with it. */
  async function repairMap({ path }: Artifact, say: (text: string) => void, run: Run | null): Promise<string> {
    let page = await os.readText(path);
    let check = validateMapHtml(page);
    for (let round = 0; round < FIX_ROUNDS && !check.ok && !run?.cancelled; round++) {
      say(t('orgMapFixing'));
      await ask(buildMapFixPrompt(path, check.error, page, wordsFor(os.lang)), run).catch(() => null);
      page = await os.readText(path);
      check = validateMapHtml(page);
    }
    return check.error;
  }

  async function checkMaps(run: Run): Promise<void> {
    const say = (text: string) => {
      run.progress = text;
      os.setStatus({ state: 'working', title: text });
    };
    for (const artifact of run.artifacts.filter(isPage)) {
      if (run.cancelled) return;
      say(t('orgMapValidating'));
      // An unreadable page is none of the run's failures.
      const problem = await repairMap(artifact, say, run).catch(() => '');
      if (problem) run.text += `\n\n⚠️ ${t('orgMapFixFailed')}: ${problem}`;
    }
  }

  return {
    repairMap,

    async start(run: Run, prompt: string): Promise<void> {
      os.setStatus({ state: 'working', title: run.progress });
      try {
        const { text, aborted, error, files, tools } = await ask(prompt, run);
        hearAnswer(run, text);
        run.cancelled ||= aborted;
        run.error = error;
        for (const { path } of files) pushArtifact(run, path);
        for (const { file } of tools) if (file) pushArtifact(run, file.path);
        if (!error && !run.cancelled) await checkMaps(run);
      } catch (error) {
        run.error = reasonOf(error);
      }
      run.text += run.buf;
      run.buf = '';
      const writes = run.tools.filter((chip) => chip.writes);
      if (!run.error && writes.length > 0 && writes.every(({ ok }) => !ok)) run.error = t('nothingWritten');
      if (run.cancelled) run.error = t('organizeCancelled');
      run.state = run.error ? 'failed' : 'done';
      if (!run.error) run.stepIndex = STEPS.length;
      os.setStatus(null);
    },

    abort(run: Run): void {
      run.cancelled = true;
      interrupt();
      run.progress = t('organizeCancelled');
    },
  };
}
