import type { AccountCredentials } from '@/common/results';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** A login or a silent recovery has renewed the account's system token. */
    'tavrel:token-updated': AccountCredentials;
    /** The account's cloud is full, and uploads rest. */
    'tavrel:cloud-quota-exceeded': undefined;
    /** Browser edition: these media will not reach the cloud, and only this browser has them. */
    'tavrel:uploads-given-up': { hashes: string[] };
  }
}
