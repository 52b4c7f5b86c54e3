import { fail, type ToolResult } from '../../../agent/tools/result.ts';
import { errorCode, errorMessage } from '../../../common/errors.ts';
import { isOneOf, type JsonObject } from '../../../common/json.ts';
import { type ActionName, ACTIONS } from '../desktop-parameters.ts';
import { ERR } from '../errors.ts';
import { doActivate, doCloseApp, doOpen, listApps } from './apps.ts';
import type { Action, Desk } from './desk.ts';
import { doClick, doFill, doPress, doScroll, doType } from './input.ts';
import { doFind, doRead, doScreenshot, doSnapshot, doStatus } from './looking.ts';
import { doRun } from './steps.ts';
import { doWait } from './waiting.ts';

const HANDLERS: Record<ActionName, Action> = {
  status: doStatus,
  open: doOpen,
  activate: doActivate,
  close_app: doCloseApp,
  apps: listApps,
  snapshot: doSnapshot,
  find: doFind,
  screenshot: doScreenshot,
  read: doRead,
  click: doClick,
  type: doType,
  fill: doFill,
  press: doPress,
  scroll: doScroll,
  wait: doWait,
  run: doRun,
};

export async function runAction(action: string, args: JsonObject, desk: Desk): Promise<ToolResult> {
  if (!isOneOf(ACTIONS, action)) return fail(desk.t('desktopTool.unknownAction', { action }));
  try {
    return await HANDLERS[action](args, desk);
  } catch (error) {
    return fail(`error: ${errorCode(error) ?? ERR.DRIVER}\n${errorMessage(error)}`);
  }
}
