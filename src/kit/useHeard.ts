import { useSyncExternalStore } from 'react';
import { isHeard, onHearingChange, type WindowEventName } from '@/common/windowEvents';

/** Whether anybody answers an event. A control that sends it shows only then. */
export const useHeard = (name: WindowEventName): boolean =>
  useSyncExternalStore(onHearingChange, () => isHeard(name));
