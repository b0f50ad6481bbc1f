import type { NodeWorkKind } from '@/projects/nodeWork';
import type { MktSubmission } from './submission';

/** What a node remembers of its work on the plaza. The answer may come when its project isn't open any more. */
export const submittedNode: NodeWorkKind<MktSubmission> = {
  name: 'market.submission',
  merge: (_, mktSubmission) => ({ mktSubmission }),
};
