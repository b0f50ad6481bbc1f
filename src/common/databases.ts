import { deleteDB } from 'idb';
import type { Owner } from './belongings';

/** The page's databases. Their names stand in what users have stored, so they never change. */
export const databases = {
  /** Projects, the library and voices. */
  studio: { name: 'OrvexaDB', belongsTo: 'projects' },
  /** What could be read of a damaged database, until a new one has taken it. */
  rescued: { name: 'OrvexaDB-rescued', belongsTo: 'projects' },
  /** Files that wait for the chat's next question. */
  chatFiles: { name: 'OrvexaChatFilesDB', belongsTo: 'work' },
  /** Films of digital humans, and what can be used again of them. */
  avatarAssets: { name: 'OrvexaAvatarAssetDB', belongsTo: 'work' },
  /** Digital humans, those in the making, and the portraits of their studio. */
  avatars: { name: 'OrvexaAvatarDB', belongsTo: 'work' },
  music: { name: 'OrvexaMusicDB', belongsTo: 'work' },
  /** Paid results that wait for their node, or have yet to be fetched. */
  nodeWork: { name: 'OrvexaNodeWorkDB', belongsTo: 'work' },
  /** What was ordered and is paid for, until its place has it. Each order names its account. */
  orders: { name: 'OrvexaOrdersDB', belongsTo: 'everyone' },
  /** See settingsJournal.ts. */
  settings: { name: 'OrvexaSettingsDB', belongsTo: 'everyone' },
  speech: { name: 'OrvexaSpeechDB', belongsTo: 'work' },
  toolboxes: { name: 'OrvexaToolboxDB', belongsTo: 'work' },
  /** All databases of the video editor begin like this: see editorStores.ts. */
  videoEditor: { name: 'video-editor-', belongsTo: 'work' },
  /** Each row names its account. */
  cloudSync: { name: 'tq-cloud-sync', belongsTo: 'everyone' },
  /** Each upload names its account; the rest leaves with `clearAccountState`. */
  webMedia: { name: 'tq-web-media', belongsTo: 'everyone' },
} as const satisfies Record<string, { name: string; belongsTo: Owner }>;

export type DatabaseName = (typeof databases)[keyof typeof databases]['name'];

/** A deletion that waits for another tab counts as done: it follows when that tab lets go. */
export function removeDatabase(name: string): Promise<void> {
  return new Promise((resolve, reject) => {
    deleteDB(name, { blocked: () => resolve() }).then(resolve, reject);
  });
}
