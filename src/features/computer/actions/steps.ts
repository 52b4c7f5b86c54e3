/*
 * Runs a list of steps in order and gives one answer for all of them. Each step is looked up by
 * its "do" name and run with the arguments of the run beneath its own. Screenshot paths and search
 * matches gather in two arrays shared with the runners, and the first failing step ends the run
 * with an error that carries its number. Steps already carried out are not undone.
 */
import { fail, ok } from '../../../agent/tools/result.ts';
import { errorCode, errorMessage, isAbortError } from '../../../common/errors.ts';
import { asList, asRecord, asText } from '../../../common/json.ts';
import { DesktopError, ERR } from '../errors.ts';
import { doActivate, doCloseApp, doOpen } from './apps.ts';
import type { Action } from './desk.ts';
import { answer } from './envelope.ts';
import { doClick, doFill, doPress, doScroll, doType } from './input.ts';
import { captureScreen, doRead, findElements } from './looking.ts';
import { maybeObserve, takeSnapshot } from './snapshot.ts';
import { doExpect, doWait } from './waiting.ts';

const NOTE_LINES = 8;

/**
 * Set after the spread, so neither the step nor the run can turn observation back on; a walk of
 * the tree after each step would be slow.
 */
const unobserved =
  (action: Action): Action =>
  (args, desk) =>
    action({ ...args, observe: false }, desk);

/** What a step leaves for the run's answer goes into `files` and `notes`; the text of its result is dropped. */
function stepRunners(files: string[], notes: string[]): Map<string, Action> {
  // A Map has no inherited names, so a step called "constructor" is unknown like any other.
  return new Map(
    Object.entries<Action>({
      open: unobserved(doOpen),
      activate: unobserved(doActivate),
      close_app: doCloseApp,
      wait: doWait,
      async find(args, desk) {
        const { result, matches } = await findElements(args, desk);
        notes.push(matches.split('\n').slice(-NOTE_LINES).join('\n') || desk.t('desktopTool.noMatches'));
        return result;
      },
      snapshot: async (args, desk) => ok((await takeSnapshot(args, desk)).text),
      click: unobserved(doClick),
      type: unobserved(doType),
      fill: unobserved(doFill),
      press: unobserved(doPress),
      scroll: unobserved(doScroll),
      // The new length returned by push merely fills the result, whose text is dropped.
      screenshot: async (args, desk) => ok(files.push(await captureScreen(args, desk))),
      read: doRead,
      expect: doExpect,
    }),
  );
}

/** Carries out a list of steps, and observes once at the end. */
export const doRun: Action = async (args, desk) => {
  const { t, ctx } = desk;
  const steps = asList(args.steps).map(asRecord);
  if (steps.length === 0) return fail(t('desktopTool.needSteps'));

  const files: string[] = [];
  const notes: string[] = [];
  const runners = stepRunners(files, notes);
  for (const [index, step] of steps.entries()) {
    const name = asText(step.do).toLowerCase();
    const runStep = runners.get(name);
    if (!runStep) throw new DesktopError(ERR.NOT_SUPPORTED, t('desktopTool.unknownStep', { do: name }));

    const progress = t('desktopTool.stepProgress', { step: `${index + 1}/${steps.length} ${name}` });
    ctx.emitDelta?.(`${progress}\n`, { kind: 'text' });
    try {
      const { isError, content } = await runStep({ ...args, ...step }, desk);
      // Some actions return their failure and others throw it; throwing here gives both the same
      // report.
      if (isError) throw new DesktopError(ERR.DRIVER, content.slice(0, 300));
    } catch (error) {
      // A cancelled run keeps its own error, so that callers can still recognise it as an abort.
      if (isAbortError(error) || ctx.signal?.aborted) throw error;
      throw new DesktopError(
        errorCode(error) ?? ERR.DRIVER,
        `step ${index + 1} (${name}) failed: ${errorMessage(error)}`,
      );
    }
  }
  // Observes even where the configuration says not to, unless the caller gave observe itself.
  const seen = await maybeObserve({ ...args, observe: args.observe ?? true }, desk);
  return answer(desk.sessions, { files, extra: notes, snapshot: seen?.text });
};
