import { reactive } from 'vue';
import type { Tr } from '../texts/dictionary.ts';
import type { SkillPurpose, SkillRole } from './skill-text.ts';

/** What the user says of a persona that is to be made. */
export interface PersonaForm {
  kb: string;
  /** The entry that it speaks for, with all below it; empty for the whole base. */
  folderPath: string;
  folderTitle: string;
  name: string;
  /** The name was typed, and is proposed no more. */
  nameTouched: boolean;
  role: SkillRole;
  customRole: string;
  purpose: SkillPurpose[];
  customPurpose: string;
}

export const newPersonaForm = (kb: string, folderPath: string, folderTitle: string): PersonaForm =>
  reactive({
    kb,
    folderPath,
    folderTitle,
    name: '',
    nameTouched: false,
    role: 'advisor',
    customRole: '',
    purpose: ['qa'],
    customPurpose: '',
  });

export const roleText = ({ role, customRole }: PersonaForm, tr: Tr): string =>
  role === 'custom' ? customRole.trim() : tr(`personaRole_${role}`);

export const purposeText = ({ purpose, customPurpose }: PersonaForm, tr: Tr): string =>
  purpose
    .map((id) => (id === 'custom' ? customPurpose.trim() : tr(`personaPurpose_${id}`)))
    .filter(Boolean)
    .join('、');

/** Chinese joins subject and role without a space. */
export function proposedPersonaName(subject: string, role: string): string {
  if (!role || subject.endsWith(role)) return subject;
  // eslint-disable-next-line no-control-regex -- that is what ASCII is
  return /[^\u0000-\u007f]/.test(role) ? `${subject}${role}` : `${subject} ${role}`.trim();
}
