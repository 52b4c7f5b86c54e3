// The mistakes that apps make most often, refused with a message that shows the right call.

import { isOneOf, isRecord } from '../../../src/common/json.ts';
import { guardErr } from '../../services/agent/guard-error.ts';

/**
 * The `llm` actions that are refused without a model. `list` is not among them, since it is the
 * call that the message recommends for finding one.
 */
const ACTIONS_WITH_MODEL = ['ask', 'image', 'video', 'speech', 'voices', 'model3d', 'music', 'transcribe'];

/**
 * Throws at the first mistake and returns nothing for a well-formed call.
 */
export function guardAskArgs(prompt: unknown, options: unknown): void {
  if (typeof prompt !== 'string' || !prompt.trim()) {
    throw guardErr(
      'os.ask 第一参须为非空字符串 prompt，正确写法：os.ask("问题", { onEvent })',
      'os.ask expects a non-empty string prompt: os.ask("question", { onEvent })',
    );
  }
  if (typeof options === 'function') {
    throw guardErr(
      'os.ask 回调必须包在选项对象里：os.ask(prompt, { onEvent })',
      'wrap the callback in options: os.ask(prompt, { onEvent })',
    );
  }
  // The test is for the key, not its value, so `{ model: undefined }` is refused as well.
  if (isRecord(options) && 'model' in options) {
    throw guardErr(
      'os.ask 不支持 model；指定模型请改用 os.invoke("llm", { action:"ask", model, prompt }, { onDelta })',
      'os.ask has no model option; use os.invoke("llm", { action:"ask", model, prompt }, { onDelta }) instead',
    );
  }
}

export function guardInvokeArgs(name: unknown, args: unknown): void {
  if (typeof name !== 'string' || !name.trim()) {
    throw guardErr(
      'os.invoke 第一参是工具名字符串：os.invoke("list_dir", { path: "." })',
      'os.invoke expects a tool name string first: os.invoke("list_dir", { path: "." })',
    );
  }
  // A tool may be called without arguments, as in `os.invoke("list_dir")`. The checks below then
  // have nothing to look at.
  if (args == null) return;
  // This has to come before the `in` tests, which throw a TypeError of their own on a string.
  if (!isRecord(args)) {
    throw guardErr(
      `os.invoke("${name}") 第二参须为工具参数对象，勿传字符串/数组：os.invoke("${name}", { … })`,
      `os.invoke("${name}") expects an args object as the 2nd parameter, not a string/array`,
    );
  }
  // Because the names alone are refused, a tool argument called `full` or `onDelta` cannot pass
  // this guard.
  if ('full' in args || 'onDelta' in args) {
    throw guardErr(
      `full/onDelta 是通道选项，放第三参：os.invoke("${name}", { … }, { onDelta })`,
      `full/onDelta are channel options and belong in the 3rd parameter: os.invoke("${name}", { … }, { onDelta })`,
    );
  }
  const { action, model } = args;
  // An empty model counts as missing: `{ action: "image", model: "" }` is refused, while `{
  // action: "list" }` passes.
  if (name === 'llm' && isOneOf(ACTIONS_WITH_MODEL, action) && !model) {
    throw guardErr(
      `llm ${action} 必须传 model（无服务端默认）：先 os.invoke("llm", { action:"list" }) 从清单选型`,
      `llm ${action} requires "model" (no server default): run os.invoke("llm", { action:"list" }) first and pick one`,
    );
  }
}
