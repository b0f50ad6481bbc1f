import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import './events';

const name = 'orvex_qel_runtime_install_settled';

/** Says that an install, update or repair of the agent's runtime has ended, however it did. */
export const notifyQelRuntimeInstallSettled = (): void => sendWindowEvent(name);

/** Answers how to stop listening. */
export const onQelRuntimeInstallSettled = (listener: () => void): (() => void) =>
  onWindowEvent(name, () => listener());
