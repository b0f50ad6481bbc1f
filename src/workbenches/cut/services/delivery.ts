/*
 * Brings an exported cut to the destinations that its request names: onto the canvas by way of the
 * library, and to a path on the device. Storage, canvas and platform are reached through
 * DeliveryCollaborators, so what remains here is the order of steps and the handling of errors.
 * Failures that the steps catch come back as a result with a code and a warning, and recorded
 * reports the outcome per destination. The device's turn begins when the canvas is done.
 */
import { nameEnds } from '@/canvas/model/mentions/parseMentions';
import type {
  CutDeliveryResult,
  ExportDeliveryRequest,
  ExportDeliveryResult,
} from '@/common/cutBridge/methods';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { HostResult } from '@/common/results';
import { twoDigits } from '@/common/timeTexts';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import type { PersistedAsset } from '@/storage/assets/persistMedia';

const log = createLog('hostAssets');

export type CutKind = 'video' | 'audio';

export interface CutPlacement {
  assetUrl: string;
  name: string;
  kind: CutKind;
  localFilePath?: string;
  thumbnail?: string;
}

export interface DeliveryCollaborators {
  /** Stores the file and enters it in the library, which tells its lists. */
  persistAndSave(cut: { file: Blob; filename: string; kind: CutKind }): Promise<PersistedAsset>;
  /**
   * If it is missing, a delivery to the canvas ends with CANVAS_NOT_WIRED before anything is
   * stored.
   */
  placeVideoNode?(placement: CutPlacement): void | Promise<void>;
  extractVideoThumbnail?(path: string): Promise<HostResult & { thumbnail?: string }>;
  writeDeviceFile(file: { filePath: string; buffer: Blob }): Promise<HostResult>;
  /**
   * Lets the caller set the time that goes into the name.
   */
  now?(): Date;
}

const fileOf = ({ bytes, mimeType }: ExportDeliveryRequest) => new Blob([bytes], { type: mimeType });

/** Such as "剪辑成片-片头-0307-091502". */
function nameCut(kind: CutKind, stem: string, now: Date): string {
  const digits = (...numbers: number[]) => numbers.map(twoDigits).join('');
  // The characters in nameEnds are removed from the stem. If nothing is left of it, the filter
  // drops the part, so no two hyphens meet. getMonth counts from 0, so March is 2 and needs the +
  // 1 to become 03.
  return [
    kind === 'audio' ? '剪辑音频' : '剪辑成片',
    stem.replace(new RegExp(`[${nameEnds}]`, 'g'), ''),
    digits(now.getMonth() + 1, now.getDate()),
    digits(now.getHours(), now.getMinutes(), now.getSeconds()),
  ]
    .filter(Boolean)
    .join('-');
}

/** A picture for the new node. Without one, the node makes its own. */
async function coverOf(path: string | undefined, extract: DeliveryCollaborators['extractVideoThumbnail']) {
  // Answers undefined after the warning, so each way out can log and return in one step.
  const giveUp = (...why: unknown[]) => void log.warn(...why);
  // A missing cover is no reason to fail, since the cut is already stored when this runs.
  if (!path || !extract) return giveUp('成片没有本机路径或抽帧 API，节点封面交给运行时兜底');
  try {
    const { success, thumbnail } = await extract(path);
    return success && thumbnail ? thumbnail : giveUp('主进程抽帧没出图，成片节点封面交给运行时兜底');
  } catch (error) {
    return giveUp('主进程抽帧抛错，成片节点封面交给运行时兜底', error);
  }
}

export async function placeCutOnCanvas(
  request: ExportDeliveryRequest,
  { persistAndSave, placeVideoNode, extractVideoThumbnail, now = () => new Date() }: DeliveryCollaborators,
): Promise<CutDeliveryResult> {
  if (!placeVideoNode) return { ok: false, errorCode: 'CANVAS_NOT_WIRED', warning: '成片落画布未接入' };
  // Whatever does not begin with audio/ is treated as a video.
  const kind = request.mimeType.startsWith('audio/') ? 'audio' : 'video';
  // Splits at the last dot: a.b.mp4 gives the stem a.b and the extension .mp4 with its dot. A name
  // without a dot is all stem, and .mp4 alone has an empty one.
  const [, stem = '', extension = ''] = /^(.*?)(\.[^.]*)?$/s.exec(request.filename) ?? [];
  const name = nameCut(kind, stem, now());
  // Storing and placing have a try each, so that their failures carry different codes. After
  // PERSIST_FAILED nothing is placed; after PLACE_FAILED the cut stays in the library.
  let stored: PersistedAsset;
  try {
    stored = await persistAndSave({ file: fileOf(request), filename: name + extension, kind });
  } catch (error) {
    log.error('成片入库失败', error);
    return { ok: false, errorCode: 'PERSIST_FAILED', warning: errorMessage(error, '成片入库失败') };
  }
  const thumbnail = kind === 'video' ? await coverOf(stored.localPath, extractVideoThumbnail) : undefined;
  try {
    await placeVideoNode({ assetUrl: stored.url, name, kind, localFilePath: stored.localPath, thumbnail });
    return { ok: true };
  } catch (error) {
    log.error('成片落画布失败', error);
    return { ok: false, errorCode: 'PLACE_FAILED', warning: '成片已加入资产库，但没能放到画布上' };
  }
}

async function saveCutOnDevice(
  buffer: Blob,
  filePath: string,
  { writeDeviceFile }: DeliveryCollaborators,
): Promise<CutDeliveryResult> {
  try {
    const { success, error } = await writeDeviceFile({ filePath, buffer });
    // A write that was refused joins the one that threw, so the catch below words both.
    if (!success) throw new Error(error);
    return { ok: true, path: filePath };
  } catch (error) {
    log.error('成片保存到本机失败', error);
    return {
      ok: false,
      errorCode: 'DEVICE_WRITE_FAILED',
      warning: `保存到本机失败：${errorMessage(error, '未知原因')}`,
    };
  }
}

/**
 * Relies on deliver to tell of a failure in its result. An exception would pass through and leave
 * no record.
 */
async function recorded(op: string, deliver: () => Promise<CutDeliveryResult>): Promise<CutDeliveryResult> {
  const startedAt = Date.now();
  const result = await deliver();
  const { ok, errorCode } = result;
  recordOpSettle({ featureKey: 'tool.cut', op, startedAt, errorCode, status: ok ? 'success' : 'failed' });
  return result;
}

/** Delivers to the canvas, then to the device. One destination's failure doesn't stop the other. */
export async function deliverCutExport(
  request: ExportDeliveryRequest,
  collaborators: DeliveryCollaborators,
): Promise<ExportDeliveryResult> {
  const { canvas, devicePath } = request.destinations;
  // A destination that was not asked for gets no key, which sets it apart from one that failed.
  const result: ExportDeliveryResult = {};
  if (canvas) result.canvas = await recorded('export_canvas', () => placeCutOnCanvas(request, collaborators));
  if (devicePath) {
    // The file goes to the path as chosen. The name that nameCut builds serves the library and the
    // canvas.
    result.device = await recorded('export_device', () =>
      saveCutOnDevice(fileOf(request), devicePath, collaborators),
    );
  }
  return result;
}
