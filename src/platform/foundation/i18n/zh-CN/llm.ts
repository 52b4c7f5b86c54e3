/*
 * Explains model failures in Simplified Chinese, from network loss and key or credit problems to
 * answers cut short. The same key and credit problems appear twice: as a single line with an icon,
 * and as a title, body and link under the im keys. The detail keys are list lines that can be
 * added below a failure title. Two further strings speak to the model itself, replacing an image
 * it cannot view.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/llm.ts';

/**
 * Wherever {url} appears it ends the string, so no full stop can be taken as part of the link;
 * keep it last when rewording. responsesInvalidStream states that none of the tool calls in a
 * broken answer were run, which holds only while the caller discards them before reporting. Of the
 * two image notes, imageSavedLocally needs a {path} and tells the model how to have the file read,
 * and imageOmitted suits the case with no saved file.
 */
export default {
  'llm.httpFailedTitle': '模型请求失败（HTTP {status}）',
  'llm.streamFailedTitle': '服务商中断了回答',
  'llm.emptyBody': '服务商未说明原因。',
  'llm.networkFailed': '📡 暂时无法连接模型服务，请检查网络、代理和服务商的接口地址。',
  'llm.connectionLost': '📡 回答尚未完成，与模型服务的连接就中断了，请重试。',
  'llm.networkFailedIm': '📡 暂时无法连接模型服务，请稍后再试。',
  'llm.detailProvider': '- 服务商：{provider}（{api}）',
  'llm.detailModel': '- 模型：{model}',
  'llm.detailCode': '- 错误码：{code}',
  'llm.detailRequestId': '- 请求 ID：{id}',
  'llm.detailUrl': '- 地址：{url}',
  'llm.detailRaw': '- 原始响应：{raw}',

  'llm.genericRetry': '⚠️ 模型未能作答，请稍后重试，或换一个模型。',
  'llm.insufficientCredits': '💳 账户余额不足，充值后即可继续：{url}',
  'llm.keyLimitExhausted': '🔑 密钥用量已用完，请调高限额或更换密钥：{url}',
  'llm.invalidKeyPrefix': '🔑 密钥格式不正确，这不是 Kessam 的 API 密钥。请到控制台重新复制：{url}',
  'llm.invalidCredentials': '🔑 API 密钥无效或已被撤销，请重新登录，或创建新密钥：{url}',
  'llm.managementKey': '🔑 管理密钥不能用于调用模型，请创建普通的 API 密钥：{url}',
  'llm.workspace': '🚧 请求被 Kessam 工作空间的规则拦截，请换一个模型，或联系工作空间管理员。',
  'llm.noChannel': '🔌 该模型目前没有能处理此请求的渠道，请换一个模型。',
  'llm.contextLength': '📏 对话长度超出了模型的上限，请压缩对话、新建会话，或改用上下文更长的模型。',
  'llm.safety': '🛡️ 请求未通过服务商的安全审核，请换个说法再试。',
  'llm.rateLimit': '⏳ 请求过于频繁，请稍后再试。',
  'llm.modelTimeout': '⏱️ 模型响应超时，请重试，或换一个更快的模型。',
  'llm.tooLarge': '📦 请求内容过大，请减少附件的数量或体积。',
  'llm.busy': '⏳ 模型繁忙，请稍后重试，或换一个模型。',

  'llm.imCreditsTitle': '💳 余额不足',
  'llm.imCreditsBody': '请先为账户充值，再重新发送消息。',
  'llm.imCreditsGo': '去充值：{url}',
  'llm.imKeyLimitTitle': '🔑 密钥用量已用完',
  'llm.imKeyLimitBody': '当前 API 密钥已达到用量上限，请调高限额或更换密钥。',
  'llm.imKeyLimitGo': '查看密钥：{url}',
  'llm.imKeyPrefixTitle': '🔑 密钥格式不正确',
  'llm.imKeyPrefixBody': '当前配置的不是 Kessam 的 API 密钥，请运行 ostrel config，重新填入完整的密钥。',
  'llm.imKeyPrefixGo': '查看密钥：{url}',
  'llm.imInvalidKeyTitle': '🔑 API 密钥无效',
  'llm.imInvalidKeyBody': '密钥有误或已被撤销，请重新登录，或运行 ostrel config 填入新密钥。',
  'llm.imInvalidKeyGo': '创建密钥：{url}',
  'llm.imManagementKeyTitle': '🔑 密钥类型不对',
  'llm.imManagementKeyBody': '管理密钥不能用于调用模型，请运行 ostrel config 填入普通的 API 密钥。',
  'llm.imManagementKeyGo': '创建密钥：{url}',

  'llm.responsesUnavailable': '该地址似乎不提供 Responses API，请检查接口地址，或把 API 类型改为 "openai"。',
  'llm.responsesInvalidStream': '服务商返回的回答不完整或前后不一致，其中的工具调用均未执行。请重试。',
  'llm.responsesFailed': '模型未能完成回答：{reason}',
  'llm.embeddingsUnsupported': '服务商 {provider} 不提供向量嵌入和语音转写，请改用兼容 OpenAI 接口的服务商的模型。',

  'llm.answerCut': '回答达到模型的输出上限，被截断了。回复“继续”即可获得其余内容。',

  'llm.imageSavedLocally':
    '[此处原有一张图片，但你无法查看图片。图片已保存到 {path}。如需了解其内容，请用 llm 工具的 ask 操作，把该文件交给支持图片的模型。]',
  'llm.imageOmitted': '[此处原有一张图片，因你无法查看图片而省略。]',
} satisfies Translation<typeof en>;
