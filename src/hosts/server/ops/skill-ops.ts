/*
 * Answers the request for the skill list, together with the number of skills that may go into the
 * prompt, worked out from the configuration anew at each request.
 */
import { WS_OPS } from '../../../common/protocol/names.ts';
import { maxSkillsInPrompt } from '../../../runtime/harness/skill-shelf.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { listSkills } from '../system/info.ts';

/** The installed skills with their switches, for the settings page. */
export function skillOps(core: Core): OpHandlers {
  return {
    [WS_OPS.skillsList](conn, msg) {
      const maxInPrompt = maxSkillsInPrompt(core.settings.config.skills);
      core.bus.reply(conn, msg, { e: 'skills_list', items: listSkills(core), maxInPrompt });
    },
  };
}
