import core from './en/core.ts';
import services from './en/services.ts';

export const en = {
  ...core,
  ...services,
};
