/*
 * Keeps the personas of the open base and runs their life: filling in the form, having the agent
 * write a skill, saving it, chatting with it and deleting it. The list on screen follows the
 * chosen base, and changes go through the stored list of the persona's own base. A confirmed form
 * becomes a skill file first and a list entry second; deletion likewise takes the file before the
 * entry. Since the user can switch bases or close the form during a wait, results are checked
 * against the current base or form before they are shown.
 */
import { computed, type InjectionKey, nextTick, shallowRef, watch, watchEffect } from 'vue';
import { asRecord, asText } from '../../../src/common/json.ts';
import { askToEnd } from '../../../web/app-kit/ask-to-end.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { fetchServer, responseError } from '../../../web/widgets/failed-response.ts';
import type { ConversationApi } from '../ask/conversation-api.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import { storeKey } from '../data/storage-keys.ts';
import { changeStored } from '../data/stored-list.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import { isOfCategory, type Persona, personaCategories, readPersonas } from './persona.ts';
import { newPersonaForm, type PersonaForm, proposedPersonaName, purposeText, roleText } from './persona-form.ts';
import {
  buildPersonaSkillContent,
  buildPersonaSkillFile,
  buildPersonaSkillPrompt,
  PERSONA_HELP_LIMIT,
  personaHelpPrompts,
  personaSkillDescription,
  personaSkillId,
  personaSkillPath,
} from './skill-text.ts';

export type PersonasApi = ReturnType<typeof createPersonasApi>;
export const PERSONAS: InjectionKey<PersonasApi> = Symbol('persona controller');

interface Context {
  shell: Pick<Shell, 'os' | 'request'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'kbs'>;
  run: Running['run'];
  status: Status;
  browse: Pick<BrowseApi, 'findMeta' | 'selectKb' | 'setView'>;
  ask: Pick<ConversationApi, 'askAbout' | 'newAsk' | 'personaScope' | 'writeDraft'>;
}

/** Skills that the agent writes from the documents of a base, to speak for them. */
export function createPersonasApi({ shell, tr, state, run, status, browse, ask }: Context) {
  const { os, request } = shell;
  const { kbId, kbMeta, kbs } = state;
  const personas = shallowRef<readonly Persona[]>([]);
  const chosenCat = shallowRef('all');
  const personaForm = shallowRef<PersonaForm | null>(null);
  const personaDetail = shallowRef<{ persona: Persona; prompts: string[] } | null>(null);

  // A base with nothing stored yet reads as an empty list.
  const readList = async (kb: string) => readPersonas(await os.storage.get(storeKey(kb, 'personas'), []));
  // The old base's personas go at once, before the read, so they never stand under the new base. A
  // read that ends after another switch is dropped, and one that fails leaves the list empty.
  watch(
    kbId,
    async (kb) => {
      personas.value = [];
      personaDetail.value = null;
      const list = kb ? await readList(kb).catch(() => []) : [];
      if (kb === kbId.value) personas.value = list;
    },
    { immediate: true },
  );

  /** Other windows make personas too. */
  async function changeList(kb: string, edit: (list: readonly Persona[]) => Persona[]): Promise<void> {
    // The list on screen belongs to the open base alone, so for another base nothing is known.
    const known = kb === kbId.value ? personas.value : [];
    // The edit works on what is stored now, not on the screen's copy, which may be behind. Only
    // when nothing is stored does it start from the known list.
    const change = (stored: unknown) => edit(stored === null ? known : readPersonas(stored));
    const list = await changeStored(os.storage, storeKey(kb, 'personas'), change);
    if (kb === kbId.value) personas.value = list;
  }

  const personaCats = computed(() => personaCategories(personas.value));
  /** A category whose last persona is gone shows them all. */
  const personaCat = computed({
    // The choice itself is not reset, so it applies again once a persona of that category is back.
    get: () => (personaCats.value.some(({ id }) => id === chosenCat.value) ? chosenCat.value : 'all'),
    set: (category) => (chosenCat.value = category),
  });

  // Runs again whenever the title, the role or the custom role changes, until the name is touched.
  // The title "Budget" with the custom role "editor" proposes "Budget editor".
  watchEffect(() => {
    const form = personaForm.value;
    if (form && !form.nameTouched) form.name = proposedPersonaName(form.folderTitle, roleText(form, tr));
  });

  const isReady = (form: PersonaForm) =>
    form.name.trim() !== '' && roleText(form, tr) !== '' && purposeText(form, tr) !== '';

  /** The agent reads the documents and answers with the skill. */
  async function askForSkill(kb: string, prompt: string): Promise<string> {
    // Filled from the events as well as from the answer, so that the session can be deleted even
    // when asking throws midway.
    let sid = '';
    try {
      const answer = await askToEnd(os, prompt, {
        // A private base is searched only by a session that has been given it.
        knowledge: [kb],
        echo: tr('personaGenerating'),
        reportError: false,
        // The first event with a session id sets it, and later ones change nothing.
        onEvent: (event) => void (sid ||= asText(asRecord(event).sid)),
      });
      sid ||= answer.sid;
      // Only an explicit false stops here; an answer that says nothing of the binding passes.
      if (answer.knowledgeBound === false) throw new Error(tr('personaNotBound'));
      // An error that comes with some text is let through, and the text is used as the draft.
      if (answer.error && !answer.text.trim()) throw new Error(answer.error);
      return answer.text;
    } finally {
      // A conversation that the user has not had. If it stays, it does no harm.
      if (sid) request('session_delete', { sid }).catch(() => {});
    }
  }

  // Gives the list entry but doesn't store it; confirmPersona does that once the file is written.
  // Any failure throws, so no entry appears without its file.
  async function generate(form: PersonaForm): Promise<Persona> {
    const { kb, folderPath: folder, folderTitle: docTitle, role: roleId, purpose: purposeIds, customPurpose } = form;
    const [name, role, purpose] = [form.name.trim(), roleText(form, tr), purposeText(form, tr)];
    const [skillId, skillPath] = [personaSkillId(name, kb), personaSkillPath(name, kb)];
    // A name such as "..." leaves nothing for a folder, so the path is empty. Checked before the
    // agent is put to work.
    if (!skillPath) throw new Error(tr('personaBadName'));
    const wish = { name, role, purpose, docTitle, purposeIds, customPurpose };
    const draft = await askForSkill(kb, buildPersonaSkillPrompt({ ...wish, under: folder }));
    // One draft serves twice: its suggested requests go to the entry and the description, and the
    // rest becomes the skill's body.
    const prompts = personaHelpPrompts(draft);
    const content = buildPersonaSkillContent({ ...wish, draft });
    const description = personaSkillDescription({ role, purpose, prompts });
    await os.writeText(skillPath, buildPersonaSkillFile({ name: skillId, description, content }));
    os.mentionSearch.invalidate('skill');
    const updatedAt = new Date().toISOString();
    return { name, role, roleId, purpose, skillId, skillPath, kb, folder, prompts, updatedAt };
  }

  async function deleteFile({ name, kb, skillId, skillPath }: Persona): Promise<void> {
    // An entry without a path gets it computed. One without a skill id too is looked up under the
    // older path, which has no base in it.
    const response = await fetchServer(os.fileUrl(skillPath || personaSkillPath(name, skillId ? kb : '')), {
      method: 'DELETE',
    });
    // A file that is already gone counts as deleted, so that its entry can still be removed.
    if (!response.ok && response.status !== 404) throw await responseError(response);
    os.mentionSearch.invalidate('skill');
  }

  const notifyDone = (title: string) => os.notify(title, '', { type: 'success', channel: 'toast' });

  return {
    personas,
    personaCat,
    personaCats,
    personaVisible: computed(() => personas.value.filter((persona) => isOfCategory(persona, personaCat.value))),
    personaDetail,
    personaForm,
    personaReady: computed(() => personaForm.value !== null && isReady(personaForm.value)),

    /** Where its material comes from. */
    personaWhere({ kb, folder }: Persona): string {
      // A base or entry that can't be found is shown by its id.
      const base = kbs.value.find(({ id }) => id === kb)?.title || kb;
      const title = folder && (browse.findMeta(folder)?.title || folder);
      return title ? tr('personaWhereEntry', { kb: base, title }) : tr('personaWhereKb', { kb: base });
    },

    /** Asks for a persona of a document and all below it, or of the whole base. */
    createPersona(entryId = '', title = ''): void {
      const { id = '', title: base = '', visibility } = kbMeta.value ?? {};
      // The subject is the entry's title, else the base's title, else its id. With none of them,
      // no form opens.
      const subject = (title || base || id).trim();
      if (subject && visibility !== 'readonly') personaForm.value = newPersonaForm(id, entryId, subject);
    },

    closePersonaForm: () => void (personaForm.value = null),

    async confirmPersona(): Promise<void> {
      const { value: form } = personaForm;
      if (!form || !isReady(form) || kbMeta.value?.visibility === 'readonly') return;
      const name = form.name.trim();
      const skillId = personaSkillId(name, form.kb);
      const skills = await os.mentionSearch(skillId, ['skill']).catch(() => []);
      // Only a skill with exactly this id raises the question, since saving would replace its
      // file.
      if (skills.some(({ id }) => id === skillId) && !(await os.confirm(tr('personaOverwrite', { name })))) return;
      // It was closed or sent off meanwhile.
      if (personaForm.value !== form) return;
      // Closed before the long wait, so a second confirmation finds no form and returns.
      personaForm.value = null;
      status.set('persona', tr('personaGenerating'));
      const persona = await run(() => generate(form));
      status.set('persona', '');
      if (!persona) {
        // As it was filled in, so that only the cause has to be mended.
        personaForm.value ??= form;
        return;
      }
      // A persona of the same name is replaced, which keeps names unique, and the new one comes
      // first.
      await run(() => changeList(form.kb, (list) => [persona, ...list.filter((other) => other.name !== name)]));
      // A user who has moved to another base is not pulled back.
      if (form.kb === kbId.value) await browse.setView('personas');
      notifyDone(tr('personaCreated', { name }));
    },

    openPersona(persona: Persona): void {
      // Blank requests are dropped before the cut, so they don't take up one of the three places.
      const prompts = persona.prompts.map((prompt) => prompt.trim()).filter(Boolean);
      personaDetail.value = { persona, prompts: prompts.slice(0, PERSONA_HELP_LIMIT) };
    },
    closePersonaDetail: () => void (personaDetail.value = null),

    /** Begins a conversation that calls the persona's skill, about its documents. */
    async chatWithPersona(persona: Persona, prompt = ''): Promise<void> {
      const { name, kb, folder: id } = persona;
      personaDetail.value = null;
      // The base has to be open before its entries are looked up below; if it can't be selected,
      // no chat begins.
      if (kb && kb !== kbId.value && !(await browse.selectKb(kb))) return;
      ask.newAsk();
      ask.askAbout(null);
      // Null stands for a persona of the whole base.
      ask.personaScope.value = id ? { kind: 'entry', id, title: browse.findMeta(id)?.title || name } : null;
      // Lets Vue apply the changes above before the draft is written.
      await nextTick();
      // Entries from older lists may have no skill id, and their name serves instead.
      const mention = { kind: 'skill', id: persona.skillId || name, label: name };
      ask.writeDraft(`@${name} ${prompt.trim()}`, [mention]);
    },

    async deletePersona(persona: Persona): Promise<void> {
      const { name, kb } = persona;
      if (!(await os.confirm(tr('personaDeleteConfirm', { name })))) return;
      const done = await run(async () => {
        // If this throws, the entry stays in the list and the deletion can be tried again.
        await deleteFile(persona);
        await changeList(kb || kbId.value, (list) => list.filter((other) => other.name !== name));
        // Tells a finished run from a failed one, as neither step has a result of its own.
        return true;
      });
      if (!done) return;
      if (personaDetail.value?.persona.name === name) personaDetail.value = null;
      notifyDone(tr('personaDeleted', { name }));
    },
  };
}
