import { isRecord } from '@/common/isRecord';
import {
  readJsonSetting,
  readSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';

/** The size of all cards, in pixels before scaling. */
export interface WorkbenchSize {
  width: number;
  /** The height of the prompt; by default that of its text. */
  promptHeight?: number;
}

export const expandedSize: WorkbenchSize = { width: 792 };

const within = (value: unknown, least: number, most: number) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(least, Math.min(most, value)) : undefined;

const allowedSize = (size: { width?: unknown; promptHeight?: unknown }): WorkbenchSize => ({
  width: within(size.width, 480, 1400) ?? 634,
  promptHeight: within(size.promptHeight, 74, 800),
});

export const readCardSize = (): WorkbenchSize =>
  allowedSize(readJsonSetting(settingsKeys.workbenchSize, isRecord, {}));

export const storeCardSize = (size: WorkbenchSize): void =>
  void writeJsonSetting(settingsKeys.workbenchSize, size);

/** The size after a drag. The card is centred under its node, so it grows on both sides. */
export function resizedBy(
  start: Required<WorkbenchSize>,
  moved: { x: number; y: number },
  scale: number,
): WorkbenchSize {
  return allowedSize({
    width: start.width + (2 * moved.x) / scale,
    promptHeight: start.promptHeight + moved.y / scale,
  });
}

const scales = [0.7, 0.8, 0.9, 1];

export const readCardScale = (): number =>
  scales.find(scale => scale === Number(readSetting(settingsKeys.workbenchScale))) ?? 1;

/** Switches to the next scale, stores it and answers it. */
export function cycleCardScale(scale: number): number {
  const next = scales.find(larger => larger > scale) ?? Math.min(...scales);
  writeSetting(settingsKeys.workbenchScale, String(next));
  return next;
}
