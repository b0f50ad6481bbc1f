/**
 * The addresses of an installation's outside services that pages may know. The host reads them from the
 * installation's configuration, and hands them over with its start-up script as `TavrelInstallation`.
 */
export interface InstallationAddresses {
  /** The account site and API gateway of the maker. */
  accountSite: string;
  /** The product's own model gateway. */
  productGateway: string;
  /** The maker's model gateway. */
  makerGateway: string;
  /** Volcengine Ark, below which tasks and images are posted. */
  arkBase: string;
  /** Ark's overseas edition, BytePlus. */
  arkOverseasBase: string;
  /** Alibaba DashScope, for speech. */
  dashScopeBase: string;
  /** Google Gemini. */
  geminiBase: string;
  /** What the gateways call a model, where that isn't the name that the studio was built with. */
  upstreamNames?: Record<string, string>;
  /** Set when the studio runs on its practice services: their page, with the account and codes to try. */
  sandboxPage?: string;
  /** Which of them the login can fill in. */
  practiceAccount?: { username: string; password: string };
}

declare global {
  var TavrelInstallation: InstallationAddresses | undefined;
}

/** The browser edition is served by the account site itself, so its own origin is every address. */
export function installationAddresses(): InstallationAddresses {
  const given = globalThis.TavrelInstallation;
  if (given) return given;
  const origin = typeof location === 'undefined' ? '' : location.origin;
  return {
    accountSite: origin,
    productGateway: origin,
    makerGateway: origin,
    arkBase: `${origin}/ark/api/v3`,
    arkOverseasBase: `${origin}/ark-overseas/api/v3`,
    dashScopeBase: `${origin}/dashscope`,
    geminiBase: `${origin}/gemini`,
  };
}
