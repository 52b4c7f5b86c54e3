import core from './zh-CN/core.ts';
import services from './zh-CN/services.ts';

export const zhCN = {
  ...core,
  ...services,
};
