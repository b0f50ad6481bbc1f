/*
 * Creates the log named VideoEditor for other modules to import.
 */
import { createLog } from '@/common/log';

export const editorLog = createLog('VideoEditor');
