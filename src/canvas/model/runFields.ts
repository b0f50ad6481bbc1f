import { clearedFields } from './nodeFields';

/** How a node's message begins when some of its pictures weren't made. Stored nodes are known by it. */
export const partlyMade = '部分成功';

/** Part of every success and of every new loading state. */
export const clearedErrorFields = clearedFields('error');
