/*
 * Contains the Chinese replies shared by tool calls in general: unknown names, unusable arguments,
 * missing approval, and the questions put to the user before a risky action. Most tell the model
 * whether the tool ran, so that it can choose between resending, skipping and explaining.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools.ts';

/**
 * `tools.denied` forbids a retry, whereas `tools.unanswered` says that silence is no refusal and
 * lets other work go on; swapping them would change the model's behaviour.
 */
export default {
  'tools.unknownTool': '没有名为“{name}”的工具。请从已提供的工具中选择，并使用准确的名称。',
  'tools.aborted': '调用已取消。',
  'tools.argumentsCut':
    '你的回答在书写这次调用时达到了长度上限，参数被截断，工具没有运行。请减少单次的内容，例如把长文件分成几部分写入。',
  'tools.argumentsBroken': '参数不是有效的 JSON 对象，工具没有运行（{error}）。请重新发出完整且转义正确的调用。',
  'tools.invalidArgs': '参数不符合该工具的要求，未执行：{errors}',
  'tools.denied':
    '本次调用未获允许，没有执行。请勿重试，也不要换种方式达到同样的效果；可以跳过这一步继续，或向用户说明你需要什么以及原因。',
  'tools.notAllowed': '此操作未获允许，没有执行。',
  'tools.unanswered':
    '已询问用户是否允许本次调用，但无人及时答复，因此没有执行。这不代表拒绝：请先完成不需要批准的部分，最后说明还有哪些操作在等待批准。',
  'tools.exception': '工具执行出错：{message}',
  'tools.approvalResult.approved': '[用户已批准本次调用。]',
  'tools.approvalResult.notApproved': '[已询问用户，本次调用未获批准。]',
  'tools.emptyLines': '（{count} 个空行）',
  'tools.confirmAppWrite':
    '是否允许智能体编写应用？应用打开后，你在此桌面上能做的事它都能做。在本次对话中，智能体随后可以继续修改并运行它。\n文件：{path}\n{operation}',
  'tools.confirmInstructionsWrite': '是否允许修改智能体在以后每次对话中都会读到的指令？\n文件：{path}\n{operation}',
  'tools.confirmInstructionsRead': '是否让智能体在这次和以后的对话中遵循下列指令？它们是在命令运行期间出现或改动的。',
  'tools.confirmOutsideWrite': '是否允许修改工作区之外的文件？\n文件：{path}\n{operation}',
  'tools.confirmExecCwd': '目录：{cwd}',
  'tools.confirmExecEnv': '环境变量：{env}',
  'security.approvedTargetChanged': '用户批准之后目标文件发生了变化，因此没有写入。请重新查看该文件后再试。',
} satisfies Translation<typeof en>;
