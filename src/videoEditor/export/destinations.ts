/*
 * Remembers in the settings where the user last wanted exported films to go.
 */
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';

export interface ExportDestinations {
  canvas: boolean;
  device: boolean;
}

export function readExportDestinations(): ExportDestinations {
  const { canvas, device } = readJsonSetting(settingsKeys.cutExportDestinations, isRecord, {});
  // Only an exact false or true departs from the defaults, so missing or odd values give the
  // canvas on and the device off.
  return { canvas: canvas !== false, device: device === true };
}

export function rememberExportDestinations(destinations: ExportDestinations): void {
  writeJsonSetting(settingsKeys.cutExportDestinations, destinations);
}
