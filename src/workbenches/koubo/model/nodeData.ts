import { createKouboState, kouboFields } from './state';

/** The data of a new talking-head node. */
export const createKouboNodeData = () => ({
  nodeKind: 'koubo' as const,
  prompt: '口播',
  status: 'idle' as const,
  ...kouboFields(createKouboState()),
});
