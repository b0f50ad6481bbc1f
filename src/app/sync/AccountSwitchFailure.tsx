import { AccountSwitchFailureScreen } from '../rootErrorBoundary/AccountSwitchFailureScreen';
import { retryAccountSwitch, rollBackAccountSwitch } from './syncSession';

export const AccountSwitchFailure = () => (
  <AccountSwitchFailureScreen onRetry={retryAccountSwitch} onRollback={rollBackAccountSwitch} />
);
