import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { ConfigProps } from '../records';

/** Gives a control the `value` and the `onChange` of one setting. */
export const bindField =
  ({ config, setConfig }: ConfigProps) =>
  <Name extends keyof GenerationConfig>(name: Name) => ({
    value: config[name],
    onChange: (value: GenerationConfig[Name]) => setConfig({ [name]: value }),
  });
