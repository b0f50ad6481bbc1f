import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { createSiteState, type SiteState } from './state';

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

/** The account site as it was when the sandbox last ran with this file; without a file it starts anew each time. */
export function openSite(file?: string): { site: SiteState; save(): void } {
  const site = createSiteState();
  if (!file) return { site, save: () => {} };
  let saved = read(file);
  try {
    // Logins that were waiting when the sandbox ended are over.
    Object.assign(site, JSON.parse(saved || '{}'), { scans: {}, oauthStates: {}, smsCodes: [] });
  } catch {
    // An unreadable file is written anew.
  }
  return {
    site,
    save() {
      const text = JSON.stringify(site);
      if (text === saved) return;
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(`${file}.tmp`, text, { mode: 0o600 });
      renameSync(`${file}.tmp`, file);
      saved = text;
    },
  };
}
