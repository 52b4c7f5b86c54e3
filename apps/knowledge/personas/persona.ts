import { asList, asRecord, asText, asTexts } from '../../../src/common/json.ts';

/** A skill that speaks for a base or one of its documents, as the base's list has it. */
export interface Persona {
  /** Unique in the base. */
  name: string;
  /** As the user reads it. */
  role: string;
  roleId: string;
  /** What it is for, joined by "、". */
  purpose: string;
  skillId: string;
  skillPath: string;
  kb: string;
  /** The entry that it was made of; empty for the whole base. */
  folder: string;
  /** Requests to begin a chat with. */
  prompts: string[];
  updatedAt: string;
}

/** Older lists lack some of the fields. */
export const readPersonas = (stored: unknown): Persona[] =>
  asList(stored)
    .map(asRecord)
    .map((persona) => ({
      name: asText(persona.name),
      role: asText(persona.role),
      roleId: asText(persona.roleId),
      purpose: asText(persona.purpose),
      skillId: asText(persona.skillId),
      skillPath: asText(persona.skillPath),
      kb: asText(persona.kb),
      folder: asText(persona.folder),
      prompts: asTexts(persona.prompts),
      updatedAt: asText(persona.updatedAt),
    }))
    .filter(({ name }) => name !== '');

/** The icon of a role. */
export const personaFace = ({ roleId }: Pick<Persona, 'roleId'>): string =>
  roleId ? `persona${roleId.charAt(0).toUpperCase()}${roleId.slice(1)}` : 'sparkles';

export const personaPurposeTags = ({ purpose }: Pick<Persona, 'purpose'>): string[] =>
  purpose
    .split('、')
    .map((tag) => tag.trim())
    .filter(Boolean);

/** The roles that there are, in the order of the personas. */
export function personaCategories(personas: readonly Persona[]): { id: string; label: string }[] {
  const labels = new Map<string, string>();
  for (const { roleId, role } of personas) {
    const id = roleId || role;
    if (id && !labels.has(id)) labels.set(id, role || id);
  }
  return [...labels].map(([id, label]) => ({ id, label }));
}

export const isOfCategory = ({ roleId, role }: Persona, category: string) =>
  category === 'all' || (roleId || role) === category;
