import type { ResultWith } from '../results';
import type { CaptchaAnswer, GatewayUser } from './gatewayApi';

/** How far a login by scanning has come. What the site answers beside these counts as "expired". */
export type ScanStatus = 'pending' | 'scanned' | 'authorized' | 'confirmed' | 'expired';

export type SignInAnswer = ResultWith<{ user: GatewayUser; cookies: string }>;

declare module './api' {
  interface HostApi {
    /** Opens a small window for it; `cancelled` when the user closes that. */
    wechatOAuthLogin(): Promise<ResultWith<{ data: GatewayUser; cookies: string }>>;
    /** `qrUrl` is the text of the QR code. Scene and nonce are handed back to claim the login. */
    wechatMPScanCreate(): Promise<ResultWith<{ scene: string; qrUrl: string; nonce: string }>>;
    wechatMPScanPoll(scene: string): Promise<ResultWith<{ status: ScanStatus }>>;
    wechatMPScanClaim(scene: string, nonce: string): Promise<SignInAnswer>;
    smsSend(phone: string, captcha?: CaptchaAnswer): Promise<ResultWith<{ message: string }>>;
    smsLogin(phone: string, code: string, affCode?: string, captcha?: CaptchaAnswer): Promise<SignInAnswer>;
    smsBind(
      phone: string,
      code: string,
      cookieHeader: string,
      accountId: string,
    ): Promise<ResultWith<{ message: string }>>;
  }
}
