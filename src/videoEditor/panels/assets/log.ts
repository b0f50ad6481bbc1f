/*
 * Creates the named logs for assets and for sounds.
 */
import { createLog } from '@/common/log';

export const assetsLog = createLog('assets');
export const soundsLog = createLog('sounds');
