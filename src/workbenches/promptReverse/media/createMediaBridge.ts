import { platformHost } from '@/platform/platformHost';
import type { CreateMediaBridge } from './bridge';
import { createHostBridge } from './hostBridge';
import { createPlayerBridge } from './playerBridge';

/**
 * Opens a film with the desktop edition's media program, which finds cuts and extracts the sound, else with a player,
 * which only shows pictures.
 */
export const createMediaBridge: CreateMediaBridge = source =>
  platformHost.capabilities.ffmpeg ? createHostBridge(source) : createPlayerBridge(source);
