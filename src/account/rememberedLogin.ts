/*
 * Keeps what the login form fills in next time, and whether to log in without asking. The name and
 * the auto-login flags are plain settings, while the password goes to the credential store, whose
 * writes are asynchronous. Methods call each other through rememberedLogin rather than this, so
 * they also work when passed around as bare functions.
 */
import { credentialNames, readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { readCredential, removeCredential, saveCredential } from '@/platform/credentials';

/** The login name and password that the user asked to keep. The browser edition keeps the name only. */
export const rememberedLogin = {
  saveRememberedUsername(name: string): void {
    writeSetting(settingsKeys.rememberedUsername, name);
  },
  // An empty stored name counts as none.
  getRememberedUsername: (): string | undefined => readSetting(settingsKeys.rememberedUsername) || undefined,

  saveRememberedPassword: (password: string): Promise<void> =>
    saveCredential(credentialNames.rememberedPassword, password),
  getRememberedPassword: (): string | undefined =>
    readCredential(credentialNames.rememberedPassword) || undefined,
  clearRememberedPassword: (): Promise<void> => removeCredential(credentialNames.rememberedPassword),

  // The name is written first and at once, so it stays even if saving the password fails.
  async saveRememberedCredentials(username: string, password: string): Promise<void> {
    rememberedLogin.saveRememberedUsername(username);
    await rememberedLogin.saveRememberedPassword(password);
  },
  // Gives both or nothing: a name without a password yields undefined here, though
  // getRememberedUsername still returns it.
  getRememberedCredentials(): { username: string; password: string } | undefined {
    const username = rememberedLogin.getRememberedUsername();
    const password = rememberedLogin.getRememberedPassword();
    return username && password ? { username, password } : undefined;
  },
  async clearRememberedCredentials(): Promise<void> {
    removeSetting(settingsKeys.rememberedUsername);
    await rememberedLogin.clearRememberedPassword();
  },

  // Turning it off this way stores 'false', whereas clearAutoLogin and disableAutoLogin remove the
  // entry. isAutoLoginEnabled accepts nothing but 'true', so both read as off.
  setAutoLogin(on: boolean): void {
    writeSetting(settingsKeys.autoLogin, String(on));
  },
  enableAutoLogin: (): void => rememberedLogin.setAutoLogin(true),
  clearAutoLogin: (): void => removeSetting(settingsKeys.autoLogin),
  disableAutoLogin: (): void => rememberedLogin.clearAutoLogin(),
  isAutoLoginEnabled: (): boolean => readSetting(settingsKeys.autoLogin) === 'true',
  /** Who has logged out wants another account, or none: the next login waits for the button. */
  isAutoLoginHeld: (): boolean => readSetting(settingsKeys.autoLoginHeld) === 'true',
};
