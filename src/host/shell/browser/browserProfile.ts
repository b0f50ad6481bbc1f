import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Switches off offers to people who browse, which nobody expects over a studio. */
const firstPreferences = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  // Dark, so that no white window flashes before the studio has drawn itself. Pages don't see it.
  browser: { theme: { color_scheme2: 2 } },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
};

/** Gives a new profile its preferences. The browser keeps them from then on. */
export function prepareProfile(profile: string): void {
  const file = join(profile, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(firstPreferences));
}
