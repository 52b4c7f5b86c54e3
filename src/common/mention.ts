/** Anything that may be offered after an `@`: a skill, an MCP server, a file or a knowledge entry. */
export interface MentionCandidate {
  kind?: string;
  id?: string;
  path?: string;
  name?: string;
  label?: string;
  hint?: string;
  description?: string;
  kb?: string;
}

export interface MentionItem {
  kind: string;
  id: string;
  label: string;
  path: string;
  hint: string;
  /** The knowledge base of an entry. */
  kb?: string;
}

/** Fills in a candidate's gaps; null when it has no kind or nothing to identify it by. */
export function normalizeMention(candidate: MentionCandidate | null | undefined): MentionItem | null {
  if (!candidate) return null;
  const kind = firstText(candidate.kind);
  const id = firstText(candidate.id, candidate.path, candidate.name);
  if (!kind || !id) return null;

  const kb = firstText(candidate.kb);
  return {
    kind,
    id,
    label: firstText(candidate.label, candidate.name) || id,
    path: firstText(candidate.path) || (kind === 'file' ? id : ''),
    hint: candidate.hint || candidate.description || '',
    ...(kb && { kb }),
  };
}

/** Apps supply candidates from plain JavaScript, where an id may well be a number. */
function firstText(...values: (string | number | undefined)[]): string {
  return String(values.find(Boolean) ?? '').trim();
}
