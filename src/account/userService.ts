import { readLoginRecord, writeLoginRecord } from './loginRecord';
import type { AccountUser } from './records';

/** The page's login: who it is, logging in and out, and renewing a rejected token. */
export const userService = {
  isAuthenticated: (): boolean => readLoginRecord() !== undefined,
  getCurrentUser: (): AccountUser | undefined => readLoginRecord()?.user,
  isAdmin(): boolean {
    const role = readLoginRecord()?.user.role;
    return role === 1 || role === 2;
  },
  /** Replaces the user of the stored login; does nothing when nobody is logged in. */
  updateUser(user: AccountUser): void {
    if (readLoginRecord()) writeLoginRecord(user);
  },
};
