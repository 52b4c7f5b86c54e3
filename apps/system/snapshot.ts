/*
 * Keeps one reactive snapshot of the system. Full reports are loaded at the start, every 30
 * seconds and whenever the socket opens, and they replace the snapshot. Runtime blocks, pushed by
 * the server or loaded after a successful action, are merged into it instead. It has to be created
 * inside an effect scope, such as a component's setup, so that the timer and the bus listeners end
 * with that scope.
 */
import { onScopeDispose, ref, shallowRef } from 'vue';
import { errorMessage } from '../../src/common/errors.ts';
import type { RuntimeBlock, SystemOverview } from '../../src/common/protocol/payloads/system-info.ts';
import type { SystemActionName } from '../../src/common/protocol/payloads/system.ts';
import type { Shell } from '../../web/app-kit/shell.ts';
import type { Text } from './texts/texts.ts';

const FULL_MS = 30_000;

/** What is known of the system. The light block may come before all else. */
export type Snapshot = RuntimeBlock & Partial<Omit<SystemOverview, keyof RuntimeBlock>>;

/** Takes the newest figures in; what only the full report has stays. */
export function mergeRuntime(info: Snapshot | null, block: RuntimeBlock): Snapshot {
  if (!info) return block;
  // Top-level fields of the block replace the old ones whole; only `sessions` is merged a level
  // deeper. The old history goes in last, so a block can't displace it. A newer one comes with a
  // full answer, which doesn't pass through here.
  const { history } = info.sessions as SystemOverview['sessions'];
  return {
    ...info,
    ...block,
    sessions: { ...info.sessions, ...block.sessions, ...(history !== undefined && { history }) },
  };
}

/** Follows what the system is doing. */
export function createSnapshot({ os, request, notifyFailure }: Shell, t: Text) {
  // Shallow, so views are told only when the whole object is replaced. Writing into a field of it
  // would go unnoticed.
  const info = shallowRef<Snapshot | null>(null);
  const loading = ref(false);
  const refreshedAt = ref(0);
  /** Why the latest load failed; empty when it did not. */
  const failure = ref('');
  // The action under way and its target, such as "stop_process:42"; empty when there is none.
  const acting = ref('');

  /** Only what the user has asked for is worth a notice when it fails. The footer tells how old the figures are. */
  async function load(scope: 'full' | 'runtime' = 'full', asked = false): Promise<void> {
    loading.value = true;
    try {
      const answer = await request('system_info', { scope });
      info.value = answer.scope === 'full' ? answer : mergeRuntime(info.value, answer);
      refreshedAt.value = Date.now();
      failure.value = '';
    } catch (error) {
      // The old figures and `refreshedAt` stay as they are, so the window keeps showing the last
      // good state with its true age.
      failure.value = errorMessage(error);
      if (asked) notifyFailure(error);
    }
    loading.value = false;
  }

  async function act(
    action: SystemActionName,
    question: string,
    target: { id?: string; name?: string; parentSid?: string },
  ): Promise<void> {
    if (!(await os.confirm(question))) return;
    // Set only after the user has agreed, so a declined question never marks anything as busy.
    acting.value = `${action}:${target.id ?? target.name ?? ''}`;
    try {
      const answer = await request('system_action', { action, ...target });
      // A refusal arrives as a normal answer. Throwing sends it down the same path as a failed
      // request.
      if (!answer.ok) throw new Error(answer.error || 'failed');
      os.notify(t(action === 'restart_process' ? 'restarted' : 'stopped'), '', { type: 'success' });
      // Not awaited, so `acting` clears without waiting for the new figures. `load` catches its
      // own request errors.
      void load('runtime');
    } catch (error) {
      notifyFailure(error);
    }
    acting.value = '';
  }

  async function requestRestart(): Promise<void> {
    // Before the first figures arrive `info` is null, which counts as unsupported too.
    if (info.value?.restart.supported !== true) {
      notifyFailure(new Error(t('restartUnsupported')));
      return;
    }
    if (!(await os.confirm(t('restartConfirm')))) return;
    try {
      const { ok, status, error } = await request('system_action', { action: 'restart' });
      if (!ok) throw new Error(error || status || 'failed');
      os.notify(t('restartOk'), status === 'queued' || status === 'pending' ? t('restartPending') : '', {
        type: 'info',
      });
      void load('runtime');
    } catch (error) {
      notifyFailure(error);
    }
  }

  const timer = setInterval(() => void load(), FULL_MS);
  const stops = [
    os.bus.on('ws:open', () => void load()),
    os.bus.on('ev:system_runtime', (block) => {
      info.value = mergeRuntime(info.value, block as RuntimeBlock);
      refreshedAt.value = Date.now();
    }),
  ];
  onScopeDispose(() => {
    clearInterval(timer);
    for (const stop of stops) stop();
  });
  void load();

  return { info, loading, failure, refreshedAt, acting, load, act, requestRestart };
}

export type SystemSnapshot = ReturnType<typeof createSnapshot>;
