import type { InstallationAddresses } from '@/common/installation';

/**
 * The outside services of this installation, with what signs calls to them. Comes from its configuration, never from
 * the code; secrets stay in the host and are never logged.
 */
export interface Installation extends InstallationAddresses {
  /** The admin back end, which the host calls with signed requests. */
  adminSite: string;
  adminSigningSecret: string;
  /** The domain whose answers every page may read, subdomains included. */
  serviceDomain: string;
  /**
   * Where the cloud store's buckets answer in place of their public addresses: "https://store.example/{Bucket}".
   */
  objectStorage?: string;
}
