/*
 * Supplies the Chinese errors for speech recognition and the process labels for transcribing audio
 * files.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/server-speech.ts';

/**
 * asrBusy states the limit of two streams in words, so it must change along with the limit itself.
 */
export default {
  'web.asrBusy': '已有两路语音识别在进行，请等其中一路结束。',
  'web.asrNoProvider': '语音识别需要一个已填写地址和密钥的 OpenAI 兼容服务商，请在 config.json 中配置。',
  'web.asrUpstreamFailed': '无法连接语音识别服务：{error}',
  'web.asrChunkInvalid': '无法将音频转发给语音识别服务。',
  'web.asrFileUnsupported': '不是可转写的音频文件：{path}',
  'web.asrFileNeedFfmpeg': '转写文件需要 ffmpeg，但服务器上尚未安装。',
  'web.proc.asr': '音频转写：{name}',
  'web.proc.asrRole': '将音频文件送往语音识别服务',
} satisfies Translation<typeof en>;
