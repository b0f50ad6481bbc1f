/**
 * The keys of the page's settings store. They stand in what users have stored, so a value never changes.
 * Secrets have no place here: they are entries of the credential store (`credentialNames`).
 */
export const settingsKeys = {
  accountId: 'tavrel_account_id',
  autoLogin: 'corvane_auto_login',
  customThemes: 'orvex_custom_themes',
  fallbackMode: 'orvex_use_fallback',
  fontScale: 'orvex_font_scale',
  login: 'corvane_auth',
  projectsIndex: 'orvex_projects_index',
  rememberedUsername: 'corvane_remember_username',
  storageSettings: 'corvane_settings',
  theme: 'orvex_theme',
} as const;

export type SettingsKey = (typeof settingsKeys)[keyof typeof settingsKeys];

/** Entries of the system's credential store. */
export const credentialNames = {
  cookies: 'corvane_cookies',
  gatewayKey: 'tavrel_api_key',
  systemToken: 'tavrel_system_token',
} as const;

export type CredentialName = (typeof credentialNames)[keyof typeof credentialNames];

/** The stored text, or null: also when the store can't be read. */
export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** False when the store is full or switched off. */
export function writeSetting(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

export function removeSetting(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // A store that is switched off holds nothing to remove.
  }
}

/** A stored JSON value that passes the test, else the fall-back. */
export function readJsonSetting<Value>(
  key: string,
  isValue: (value: unknown) => value is Value,
  fallback: Value,
): Value {
  try {
    const value: unknown = JSON.parse(readSetting(key) ?? 'null');
    return isValue(value) ? value : fallback;
  } catch {
    return fallback;
  }
}

export function writeJsonSetting(key: string, value: unknown): boolean {
  return writeSetting(key, JSON.stringify(value));
}
