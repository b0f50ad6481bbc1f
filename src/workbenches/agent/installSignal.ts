import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import './events';

/** Says that an install, update or repair of the agent's runtime has ended, however it did. */
export const notifyQelRuntimeInstallSettled = (): void =>
  sendWindowEvent('orvex_qel_runtime_install_settled');

/** Answers how to stop listening. */
export const onQelRuntimeInstallSettled = (listener: () => void): (() => void) =>
  onWindowEvent('orvex_qel_runtime_install_settled', () => listener());
