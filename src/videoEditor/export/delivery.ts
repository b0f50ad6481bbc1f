/*
 * Asks for a save path and delivers the finished film through the bridge, to the canvas, to the
 * device or to both. The outcomes become messages for the user, one for each requested
 * destination. When none of them succeeded, or there is no bridge, the film is offered as a
 * download instead. Errors from the bridge are logged and turned into results, so callers have
 * only the returned value to look at.
 */
import type {
  BridgeParams,
  CutDeliveryResult,
  ExportDeliveryRequest,
  ExportDeliveryResult,
} from '@/common/cutBridge/methods';
import { downloadBlob } from '@/common/downloadBlob';
import { createLog } from '@/common/log';
import { bridgeErrorMessage, type WorkbenchBridge } from '../bridge/bridgeClient';

const log = createLog('export');

export type PickSavePathOutcome =
  { kind: 'picked'; path: string } | { kind: 'cancelled' } | { kind: 'failed'; message: string };

export interface DeliveryMessage {
  level: 'success' | 'warning';
  text: string;
}

const pickFailure = '无法选择保存位置，请重试';
const downloadNotice: DeliveryMessage = { level: 'warning', text: '无法保存到所选位置，成片已改为下载' };

/** Asks where to save the film. Never fails: a failure is one of the outcomes. */
export async function pickExportSavePath(
  bridge: WorkbenchBridge | undefined,
  file: BridgeParams<'export.pickSavePath'>,
): Promise<PickSavePathOutcome> {
  try {
    // Typed as unknown because the answer is checked here at run time. Without a bridge it is
    // undefined, which counts as a failure.
    const path: unknown = (await bridge?.call('export.pickSavePath', file))?.path;
    // Null means that the user closed the dialog. It has to be tested before the string check,
    // which would report it as a failure.
    if (path === null) return { kind: 'cancelled' };
    return typeof path === 'string' && path
      ? { kind: 'picked', path }
      : { kind: 'failed', message: pickFailure };
  } catch (error) {
    log.warn('export.pickSavePath failed', error);
    return { kind: 'failed', message: bridgeErrorMessage(error) || pickFailure };
  }
}

function messageOf(
  outcome: CutDeliveryResult | undefined,
  success: string,
  failure: string,
): DeliveryMessage {
  // A missing outcome counts as a failure, with the general text.
  return outcome?.ok
    ? { level: 'success', text: success }
    : { level: 'warning', text: outcome?.warning || failure };
}

export function summarizeDelivery(
  { canvas, device }: ExportDeliveryResult,
  destinations: ExportDeliveryRequest['destinations'],
): { messages: DeliveryMessage[]; allFailed: boolean } {
  const messages: DeliveryMessage[] = [];
  if (destinations.canvas) messages.push(messageOf(canvas, '成片已放入画布', '成片无法插入画布'));
  if (destinations.devicePath) {
    messages.push(
      messageOf(device, `已保存到 ${device?.path || destinations.devicePath}`, '成片无法保存到本机'),
    );
  }
  // With no destination requested the list is empty and `every` gives true, so the film is
  // downloaded. One success among two is enough to prevent that.
  return { messages, allFailed: messages.every(({ level }) => level === 'warning') };
}

interface DeliveryInput extends Omit<ExportDeliveryRequest, 'bytes'> {
  bridge?: WorkbenchBridge;
  buffer: Blob;
  download?: typeof downloadBlob;
}

/** Never fails: a film that reached no destination is downloaded, so that the work of making it isn't lost. */
export async function deliverExport({
  bridge,
  buffer,
  download = downloadBlob,
  ...request
}: DeliveryInput): Promise<{ messages: DeliveryMessage[] }> {
  function downloadInstead(warnings: DeliveryMessage[] = []) {
    // Wrapped again so that the download carries the MIME type of the request. The messages are
    // returned without waiting for it.
    void download(new Blob([buffer], { type: request.mimeType }), request.filename);
    return { messages: [...warnings, downloadNotice] };
  }
  if (!bridge) return downloadInstead();
  try {
    const result = await bridge.call('export.deliver', { bytes: buffer, ...request });
    // An empty answer leaves each requested destination without an outcome, so all of them count
    // as failed.
    const { messages, allFailed } = summarizeDelivery(result ?? {}, request.destinations);
    return allFailed ? downloadInstead(messages) : { messages };
  } catch (error) {
    log.warn('export.deliver failed', error);
    return downloadInstead();
  }
}
