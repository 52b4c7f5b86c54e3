/*
 * Supplies the Chinese messages for tool schemas that cannot be used and for arguments that do not
 * fit their schema.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/schema.ts';

/**
 * toolDefinition ends with {reason} and adds no full stop, so it suits a complete sentence such as
 * the unsupported message. The argument errors are fragments without a stop: a {max} of 20 gives
 * "不能超过 20 个字符" after the location. Keep anyOf as "at least one" and oneOf as "exactly one".
 */
export default {
  'schema.limit': 'Schema 层级过深或体积过大，无法校验。',
  'schema.invalidDefinition': 'Schema 定义无效。',
  'schema.unsupported': 'Schema 使用了不支持的关键字 {keyword}。',
  'schema.conflict': '其中两项约束无法安全合并。',
  'schema.objectRoot': 'Schema 的根节点及其各个分支都必须是对象类型。',
  'schema.toolDefinition': '工具 {name} 的参数定义无法发送给模型（位置：{path}）。{reason}',
  'schema.choiceHint': '参数须符合以下几种形式之一（{keyword}），各形式的必填字段：{groups}',
  'schema.forbidden': '不允许出现 {loc}',
  'schema.expectedType': '{loc} 的类型应为 {type}',
  'schema.enumValue': '{loc} 应为 {values} 之一',
  'schema.maxLength': '{loc} 不能超过 {max} 个字符',
  'schema.anyOf': '{loc} 应至少符合一种允许的形式',
  'schema.oneOf': '{loc} 应恰好符合一种允许的形式',
  'schema.required': '{loc} 缺少必填字段 {field}',
} satisfies Translation<typeof en>;
