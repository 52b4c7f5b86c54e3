/*
 * Chinese texts for microphone and speech recognition problems. `{error}` shows the cause, and
 * “asr” stays as it is spelt in config.json.
 */
import type en from '../en/voice.ts';
import type { Translation } from '../translation.ts';

export default {
  voiceUnsupported: '当前浏览器无法使用麦克风。',
  voiceInsecure: '只有通过 HTTPS 或 localhost 访问时才能使用麦克风。',
  voiceMicDenied: '无法打开麦克风（{error}），请确认已允许此页面使用麦克风。',
  voiceBrowserUnsupported: '当前浏览器没有内置语音识别，请在 config.json 的 asr 中指定语音模型。',
  voiceNotConfigured: '尚未配置语音识别，请在 config.json 的 asr 中指定服务商和模型。',
  disconnected: '与服务器的连接已断开。',
} satisfies Translation<typeof en>;
