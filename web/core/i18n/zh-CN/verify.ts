/*
 * Chinese texts for the outcome of checking an app, with the same instructions for repairing it as
 * in English.
 */
import type en from '../en/verify.ts';
import type { Translation } from '../translation.ts';

/**
 * Names from code, such as ctx.el, os.lib and mock.invoke, stay untranslated because the reader
 * has to type them as they are. The 8 and 5 seconds are repeated in this wording too, so a changed
 * limit has to be edited in both languages. One text is in double quotes because it contains
 * single ones.
 */
export default {
  appVerifyMountTimeout: 'mount() 在 8 秒内未结束。请先绘制界面并返回，再在后台加载数据，不要在 mount() 中等待。',
  appVerifyEmptyRender:
    '应用已挂载但没有绘制任何内容：根元素中既无文字也无控件。请确认渲染到了 ctx.el，并且在没有数据时也有内容可显示。',
  appVerifyRootOverflow:
    '内容超出窗口，导致应用根元素自身出现滚动。请给最外层元素设置 height: 100%，给通往滚动区域的每一层 flex 子元素设置 min-height: 0 和 min-width: 0，并只在该区域上设置 overflow: auto。',
  appVerifyScreenshotNoRoot: '截图之前窗口已被关闭。',
  appVerifyScreenshotFailed: '截图失败',
  appVerifyWarnConsoleError: '应用运行期间控制台出现 {count} 条错误，详情为第一条。',
  appVerifyWarnExternal:
    '向外部主机发出了 {count} 个请求，应用将无法离线使用。请改用内置库（os.lib）或应用包内的文件。',
  appVerifyWarnSmallOverflow: '窗口为 {w} × {h} 时布局溢出。请把固定尺寸改为弹性尺寸，并允许内容换行或滚动。',
  appVerifyWarnOutOfBounds: '有 {count} 个元素超出窗口边界，详情为第一个。',
  appSelfTestMissing: '应用缺少 selfTest，自建应用必须提供。',
  appSelfTestMissingIntro:
    '应用「{title}」（{appId}）没有自测。请在其 app.js 的默认导出中加入 `async selfTest({ os, assert, mock })`，用 `await assert.case(name, fn)` 为主要功能编写具名用例。自测期间 os.storage 是空的内存存储，os.ask 是替身：用 `mock.ask((prompt) => ({ text }))` 指定回答，llm 以外的工具都要用 `mock.invoke(name, fn)` 指定结果。自测必须在 5 秒内结束。完成后请重新验证。',
  appSelfTestNoOs: '应用已不在挂载状态，无法运行自测。',
  appSelfTestInvokeUnmocked: "自测期间不会运行真实工具。请先用 mock.invoke('{name}', fn) 注册它的结果。",
  appSelfTestTimeout: '自测在 5 秒内未结束。请检查是否有永不完成的 Promise，或是否在等待用户操作或真实服务。',
  appSelfTestFailIntro:
    '应用「{title}」（{appId}）的自测未通过。请找出原因并修复应用；只有当测试的预期本身有误时才修改测试。完成后请重新验证。',
  appSelfTestFailSection: '失败信息：',
} satisfies Translation<typeof en>;
