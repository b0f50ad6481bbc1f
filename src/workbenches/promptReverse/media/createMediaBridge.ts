import { platformHost } from '@/platform/platformHost';
import type { CreateMediaBridge } from './bridge';
import { createHostBridge } from './hostBridge';
import { createPlayerBridge } from './playerBridge';

/** The desktop edition's media program sees scene cuts and hears the sound; a player only shows pictures. */
export const createMediaBridge: CreateMediaBridge = source =>
  platformHost.capabilities.ffmpeg ? createHostBridge(source) : createPlayerBridge(source);
