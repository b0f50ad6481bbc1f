import type { IncompatiblePlugin } from '@/common/agent/records';

/** A reason why the runtime didn't start that is meant for the user. Any other error is a fault of ours. */
export class StartFailure extends Error {
  override name = 'StartFailure';

  constructor(
    message: string,
    /** The plugins that have caused it. */
    readonly plugins: IncompatiblePlugin[] = [],
  ) {
    super(message);
  }
}
