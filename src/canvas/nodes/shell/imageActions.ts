import { shownImageOf } from '@/canvas/model/nodeContent';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { selectPressedNode } from '@/canvas/view/flow/selecting/clicks';
import { handleExtractImage } from '@/canvas/view/results/editedPictures';
import { sendWindowEvent } from '@/common/windowEvents';
import { chooseFiles } from '@/kit/chooseFiles';
import { toast } from '@/kit/dialogs/toast';
import { patchNode } from '@/projects/nodePatches';
import { downloadMediaFile } from '@/storage/media/download/downloadMedia';
import { enterSketch } from '../editors/openEditor';
import { withDrawnPicture } from './withDrawnPicture';

export type NodeImageActions = ReturnType<typeof createNodeImageActions>;

/** The actions that a node's body, toolbar and menus offer on its media. */
export function createNodeImageActions(nodeId: string, data: CanvasNodeData, size: Size, pixels?: Size) {
  const imageUrl = shownImageOf(data);
  const changeView = (view: Partial<CanvasNodeData>) =>
    patchNode(nodeId, { data: view, recordHistory: false });

  const edit = (mode?: 'retouch') =>
    void withDrawnPicture(nodeId, data, latest => {
      const imageUrl = shownImageOf(latest);
      if (imageUrl) sendWindowEvent('orvex_open_image_editor', { nodeId, imageUrl, ...(mode && { mode }) });
    });

  return {
    handleEditImage: () => edit(),
    handleRetouch: () => edit('retouch'),
    handleSplitLayers() {
      if (imageUrl) sendWindowEvent('orvex_layer_split_request', { nodeId, imageUrl });
      else toast.error('该节点没有可分层的图片');
    },
    handleCollage: () => sendWindowEvent('orvex_open_collage_editor', { nodeId }),
    handleImageDoubleClick(event: { stopPropagation(): void }) {
      event.stopPropagation();
      if (imageUrl) sendWindowEvent('orvex_open_lightbox', { imageUrl, nodeId });
    },

    handleToggleExpand() {
      // The card of another node would lie over the pictures.
      if (!data.isMultiImageExpanded) selectPressedNode(nodeId, false);
      changeView({ isMultiImageExpanded: !data.isMultiImageExpanded });
    },
    handleSelectMainImage(selectedImageIndex: number) {
      if (!isCanvasReadonly()) changeView({ selectedImageIndex });
    },
    handleExtractImage(imageIndex: number) {
      const image = data.images?.[imageIndex];
      if (image) handleExtractImage({ sourceNodeId: nodeId, imageIndex, image, pixels });
    },

    handleFileUploadClick(accept = 'image/*,video/*,audio/*') {
      if (!isCanvasReadonly())
        chooseFiles(accept, ([file]) => sendWindowEvent('orvex_upload_into_node', { nodeId, file }));
    },
    handleSketch: () => void (isCanvasReadonly() || enterSketch(nodeId, size)),

    handleDownload: () =>
      void withDrawnPicture(nodeId, data, latest => {
        // A picture beside a film or a sound is only its cover.
        const url = latest.video || latest.audio || shownImageOf(latest);
        if (url) void downloadMediaFile(nodeId, url, getNodeDisplayName(latest));
      }),
    handleDownloadImage(index: number) {
      const url = data.images?.[index];
      if (url) void downloadMediaFile(nodeId, url, `node-${nodeId}-img${index + 1}-${Date.now()}`);
    },
  };
}
