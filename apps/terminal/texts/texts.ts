import { appTexts } from '../../../web/app-kit/texts.ts';

export const useTexts = appTexts(
  {
    installing: 'Installing terminal support (@lydell/node-pty)…',
    ready: 'Ready',
    error: 'Terminal error',
    reconnect: 'Reconnect',
    ended: 'The command shell has ended.',
    lost: 'The connection was lost, and with it the command shell.',
  },
  {
    installing: '正在安装终端组件 (@lydell/node-pty)…',
    ready: '就绪',
    error: '终端错误',
    reconnect: '重新连接',
    ended: '命令行已结束。',
    lost: '连接已断开，命令行也随之结束。',
  },
);
