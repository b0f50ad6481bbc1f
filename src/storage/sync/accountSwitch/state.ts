import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, readSetting, settingsKeys } from '@/common/settings';

/** A change of account that has begun. Stored until its last step is done. */
export interface AccountSwitchState {
  from: string;
  to: string;
  /** The step that comes next. */
  step: number;
  /** When it began; tells it from other switches. */
  at: number;
}

const isState = (value: unknown): value is AccountSwitchState | undefined =>
  isRecord(value) && typeof value.from === 'string' && typeof value.to === 'string';

export const readSwitchState = () => readJsonSetting(settingsKeys.accountSwitch, isState, undefined);

/** The account whose data the local collections hold. */
export const readLastOwner = (): string | null => readSetting(settingsKeys.lastOwner);

export const holdsDataOf = (owner: string): boolean => readLastOwner() === owner && !readSwitchState();

/** Unless "idle", the collections belong half to one account and half to another, and nobody may work with them. */
export const useAccountSwitch = create<{ phase: 'idle' | 'running' | 'failed' }>()(() => ({
  phase: readSwitchState() ? 'running' : 'idle',
}));
