import type { GatewayUser } from '@/common/bridge/gatewayApi';

/** What every login method hands to the account service: the account site's record of the user. */
export type LoginUser = GatewayUser;

export interface AccountUser {
  /** "api-" and the account id. */
  id: string;
  /** The account id. */
  apiId: number;
  username: string;
  email: string;
  display_name: string;
  phone?: string;
  /** 1 and 2 mean an administrator. */
  role: number;
  status: number;
  /** When this login happened, in milliseconds. */
  createdAt: number;
  /** Balance and spent quota at login, in the site's quota units. */
  quota?: number;
  used_quota?: number;
}

/** The stored login. Its secrets are entries of the credential store. */
export interface LoginRecord {
  isAuthenticated: boolean;
  user: AccountUser;
}

export interface LoginAnswer {
  success: boolean;
  /** For the user, in Chinese; may have several lines. */
  message: string;
  user?: AccountUser;
}
