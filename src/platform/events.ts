import type { AccountCredentials } from '@/common/results';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** A login or a silent recovery has renewed the account's system token. */
    'tavrel:token-updated': AccountCredentials;
    /** The account's cloud is full, and uploads rest. */
    'tavrel:cloud-quota-exceeded': undefined;
    /** These media will not reach the cloud: only this device has them. */
    'tavrel:uploads-given-up': { hashes: string[] };
  }
}
