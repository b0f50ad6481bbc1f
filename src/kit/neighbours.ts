import { errorMessage } from '@/common/errors';
import { createSeams } from '@/common/seams';

/** Where the user can mend a failure: the login, the settings, more credit. */
export interface WayOut {
  label: string;
  go(): void;
}

/** What the user reads of a failure. */
export interface FailureWords {
  text: string;
  wayOut?: WayOut;
  /** The failed run may have cost money, so that nobody should miss the failure. */
  mayBeCharged: boolean;
}

export interface KitNeighbours {
  /** Takes whatever was thrown. Nothing when the user is being told already. */
  wordFailure(error: unknown): FailureWords | undefined;
}

export const { neighbours, connect: connectKitNeighbours } = createSeams<KitNeighbours>('kit', {
  wordFailure: error => ({ text: errorMessage(error), mayBeCharged: false }),
});
