/** What a save, a load or a recovery could not keep as it was. A document carries the list, with what its user accepted. */

export interface LossEntry {
  /** A later entry of the same id replaces the earlier. */
  id: string;
  /** For the user to read. */
  what: string;
  /** The part concerned, or "/" for the package. */
  where?: string;
  action: 'conversion' | 'drop';
  /** The check before saving lists it. */
  notify?: boolean;
  /** Where in the document it happens. */
  place?: string;
  phase?: string;
}

export interface LossDocument {
  losses?: LossEntry[];
  acknowledgedLosses?: string[];
}

export interface LossState {
  entries: LossEntry[];
  acknowledged: string[];
}

const keyOf = ({ id, what, where, action }: LossEntry): string => JSON.stringify([id, what, where || '', action]);

/** An accepted loss counts again as soon as its text, place or action changes. */
function isPending({ acknowledgedLosses = [] }: LossDocument): (entry: LossEntry) => boolean {
  const acknowledged = new Set(acknowledgedLosses);
  return (entry) => !acknowledged.has(keyOf(entry));
}

export function loss(doc: LossDocument, entry: LossEntry): LossEntry {
  if (!entry.id || !entry.what || !['conversion', 'drop'].includes(entry.action)) {
    throw new Error('Loss needs identity, description and action');
  }
  doc.losses ??= [];
  const at = doc.losses.findIndex(({ id }) => id === entry.id);
  doc.losses.splice(at < 0 ? doc.losses.length : at, 1, { ...entry });
  return entry;
}

export function pendingLosses(doc: LossDocument, list: readonly LossEntry[] = doc.losses ?? []): LossEntry[] {
  return list.filter(isPending(doc));
}

/** What the check before saving shows. */
export function noticeLosses(doc: LossDocument, list?: readonly LossEntry[]): LossEntry[] {
  return pendingLosses(doc, list).filter(({ notify }) => notify === true);
}

export function acknowledge(doc: LossDocument, list: readonly LossEntry[]): void {
  doc.acknowledgedLosses = Array.from(new Set([...(doc.acknowledgedLosses ?? []), ...list.map(keyOf)]));
}

/** The document's own lists, for a recovery copy to keep. */
export function lossState({ losses = [], acknowledgedLosses = [] }: LossDocument): LossState {
  return { entries: losses, acknowledged: acknowledgedLosses };
}

export function recoverLosses(doc: LossDocument, state?: LossState | null): void {
  if (!state) return;
  for (const entry of state.entries) loss(doc, { ...entry, phase: 'recovery' });
  doc.acknowledgedLosses = Array.from(new Set([...(doc.acknowledgedLosses ?? []), ...state.acknowledged]));
}
