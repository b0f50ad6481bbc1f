/*
 * Puts a finished cut into the library or onto the device. For the device, pickSavePath has to
 * come first: it enters the path in chosenPaths, and writeDeviceFile refuses a path that is not
 * there. The set lives in memory as long as the module and nothing is taken out, so a chosen path
 * can be written again.
 */
import type { BridgeParams } from '@/common/cutBridge/methods';
import { platformHost } from '@/platform/platformHost';
import { packageBaseName } from '@/projects/actions/exportOpenProject';
import { mediaExtensionForType } from '@/storage/assets/persistMedia';
import { storeFile } from '@/storage/assets/storeFile';
import { sendInPieces } from '@/storage/media/download/pieceSink';
import { platformMedia } from '@/storage/media/platformMedia';
import { libraryManager } from '@/storage/services';
import type { DeliveryCollaborators } from './delivery';

const categories = { video: '其他', audio: '音频' };

/** The paths that the user has chosen in the save dialog. The editor's page may write nowhere else. */
const chosenPaths = new Set<string>();

export const writeDeviceFile: DeliveryCollaborators['writeDeviceFile'] = async ({
  filePath,
  buffer: file,
}) => {
  // The path has to be exactly the text that the dialog gave back. The refusal is returned as a
  // result, not thrown.
  if (!chosenPaths.has(filePath)) return { success: false, error: '请重新选择保存位置' };
  return sendInPieces(file, (buffer, piece) =>
    platformHost.media.writeBinaryFile({ filePath, buffer, piece }),
  );
};

/** A finished film lies below the storage root, which its user takes to another computer. */
export const saveCutToLibrary: DeliveryCollaborators['persistAndSave'] = async ({ file, filename, kind }) => {
  // Storing comes first because the library record needs the address it yields. A type without a
  // known extension is stored as mp4.
  const stored = await storeFile(file, mediaExtensionForType(file.type) ?? 'mp4');
  await libraryManager.putLibraryRecord(stored.url, categories[kind], kind, filename);
  return stored;
};

export async function pickSavePath({ filename, extension }: BridgeParams<'export.pickSavePath'>) {
  const { selectSaveFile } = platformMedia();
  if (!platformHost.capabilities.localFiles || !selectSaveFile) throw new Error('当前环境无法选择保存位置');
  const path = await selectSaveFile({
    title: '保存成片',
    defaultPath: packageBaseName(filename),
    filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
  });
  // An empty answer opens no path and is passed on as it is.
  if (path) chosenPaths.add(path);
  return { path };
}
