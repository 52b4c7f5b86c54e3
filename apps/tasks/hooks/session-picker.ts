import { computed, ref, shallowRef, watch } from 'vue';
import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';

const isByHand = ({ channel }: SessionListRow) => !/^(task|hook):/.test(channel);

export const titleOf = ({ displayTitle, title, lastUserMessage, id }: SessionListRow): string =>
  displayTitle || title || lastUserMessage || id;

/** Finds the sessions of some ids. The shell knows the newest ones, and the server all others. */
export function useSessionsOf({ os, request }: Shell, ids: () => readonly string[]) {
  const older = shallowRef<SessionListRow[]>([]);
  const known = computed(() => new Map([...older.value, ...os.state.sessions].map((row) => [row.id, row])));
  /** Those about which the server has answered. */
  const asked = shallowRef<ReadonlySet<string>>(new Set());
  const unknown = computed(() => ids().filter((id) => !known.value.has(id) && !asked.value.has(id)));
  watch(
    () => unknown.value.join('\n'),
    async (list) => {
      if (!list) return;
      const wanted = list.split('\n');
      const page = await request('session_query', { ids: wanted, limit: wanted.length }).catch(() => null);
      if (!page) return;
      older.value = [...older.value, ...page.items];
      asked.value = new Set([...asked.value, ...wanted]);
    },
    { immediate: true },
  );
  return {
    known,
    /** What no longer exists, as the server has said. */
    missing: computed(() => ids().filter((id) => asked.value.has(id) && !known.value.has(id))),
  };
}

/** The conversations that a hook can be bound to. */
export function useSessionPicker(shell: Shell, picked: () => readonly string[]) {
  const query = ref('');
  const { known, missing } = useSessionsOf(shell, picked);
  const options = computed(() => {
    const wanted = query.value.trim().toLowerCase();
    const rows = [...known.value.values()]
      .filter(isByHand)
      .filter((row) => `${titleOf(row)}\n${row.id}`.toLowerCase().includes(wanted));
    const chosen = new Set(picked());
    return [...rows.filter(({ id }) => chosen.has(id)), ...rows.filter(({ id }) => !chosen.has(id))];
  });
  return { query, options, missing };
}
