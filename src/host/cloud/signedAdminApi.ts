import type { AdminApiRequest, AdminApiResult } from '@/common/bridge/adminApi';
import type { Installation } from '../installation';

export interface AdminApiOptions {
  installation: Installation;
  /** Where the installation's id is kept. */
  userData: string;
  version: string;
  getAccountId(): string | null;
}

/** The host's calls to the admin back end. One for the whole host, since they share what is known of its clock. */
export interface SignedAdminApi {
  /** Identifies this installation, also after restarts. Holds only characters that file names allow. */
  getOrCreateInstallId(): Promise<string>;
  /** Never rejects. */
  signedAdminApiFetch(request: AdminApiRequest): Promise<AdminApiResult>;
}

export declare function createSignedAdminApi(options: AdminApiOptions): SignedAdminApi;
