import type { ChannelRegistry } from './channels';
import { registerCloudStorageHandlers } from './cloud/family';
import { registerComicExportHandlers } from './comic/exports/exports';
import { registerShareLinkHandlers } from './comic/shareLink/extractCopy';
import { getWatermarkToolPath } from './comic/watermark/locateTool';
import { registerComicWatermarkHandler } from './comic/watermark/removeWatermarks';
import { registerDraftExportHandlers } from './drafts/draftHandlers';
import { registerGatewayFamily } from './gateway/family';
import { registerDepthVideoHandlers } from './media/depth/family';
import { registerMediaOpsHandlers } from './media/mediaOpsHandlers';
import { registerPromptReverseHandlers } from './media/promptReverse/family';
import { registerArkAssetHandler } from './objectStorage/arkAssets';
import { registerCosUploadHandler } from './objectStorage/cosUpload';
import { registerTosUploadHandler } from './objectStorage/tosUpload';
import type { HostServices } from './services';
import { registerAssetStoreHandlers } from './storage/assetStoreHandlers';
import { registerConversationFileHandlers } from './storage/conversationFileHandlers';
import { registerMediaFileHandlers } from './storage/mediaFileHandlers';
import { registerProjectFileHandlers } from './storage/projectFileHandlers';
import { registerStorageHandlers } from './storage/storageHandlers';
import { registerClipboardHandlers } from './system/clipboardHandlers';
import { registerSystemHandlers } from './system/systemHandlers';
import { registerForceUpgradeHandlers } from './update/forceUpgradeCache';

type Family = (channels: ChannelRegistry, services: HostServices) => void;

/** Every handler family. Each registers once, in the same step that makes the main window. */
export const families: readonly Family[] = [
  registerSystemHandlers,
  registerClipboardHandlers,
  registerStorageHandlers,
  registerAssetStoreHandlers,
  registerMediaFileHandlers,
  registerConversationFileHandlers,
  registerProjectFileHandlers,
  registerMediaOpsHandlers,
  registerDepthVideoHandlers,
  registerPromptReverseHandlers,
  registerDraftExportHandlers,
  registerComicExportHandlers,
  registerShareLinkHandlers,
  (channels, services) =>
    registerComicWatermarkHandler(channels, services, () => getWatermarkToolPath(services.paths.userData)),
  registerGatewayFamily,
  registerCloudStorageHandlers,
  registerCosUploadHandler,
  registerTosUploadHandler,
  registerArkAssetHandler,
  registerForceUpgradeHandlers,
];
