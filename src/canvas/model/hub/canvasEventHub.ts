import { onWindowEvents } from '@/common/windowEvents';
import type { DocumentStore } from '../documentStore';
import type { CanvasConnection, CanvasNode } from '../records';
import { buildEditingImage, type EditingImage } from './editingImage';

/** A picture that feeds a panorama node. */
export interface PanoramaSource {
  nodeId: string;
  rawSource?: string;
}

export interface CanvasEventHubOptions {
  document: Pick<DocumentStore, 'node' | 'nodes' | 'connections'>;
  setEditingImage: (image: EditingImage) => void;
  handleBatchCollage: (nodeIds: string[]) => void;
  setLightboxImage: (imageUrl: string) => void;
  setParamSettings: (settings: object) => void;
  openPanoramaFromNode: (node: CanvasNode, source?: string) => void;
  panoramaSourcesOf: (
    nodeId: string,
    nodes: CanvasNode[],
    connections: CanvasConnection[],
  ) => PanoramaSource[];
}

/** Opens editors and viewers when other parts of the studio ask for them. Answers how to stop. */
export function startCanvasEventHub(options: CanvasEventHubOptions): () => void {
  const { document } = options;

  /** What a panorama node shows: the picture that it was made from, else the first that feeds it. */
  function upstreamPanorama({ id, data }: CanvasNode): string | undefined {
    const sources = options.panoramaSourcesOf(id, document.nodes, document.connections);
    const own = sources.find(({ nodeId, rawSource }) => nodeId === data.sourceNodeId && rawSource);
    return (own ?? sources[0])?.rawSource;
  }

  return onWindowEvents({
    orvex_open_image_editor({ nodeId, imageUrl, mode }) {
      if (!imageUrl) return;
      const retouch = mode === 'retouch' ? mode : undefined;
      options.setEditingImage(
        buildEditingImage({ nodeId, imageUrl, node: document.node(nodeId), mode: retouch }),
      );
    },
    orvex_open_collage_editor({ nodeId }) {
      if (nodeId) options.handleBatchCollage([nodeId]);
    },
    orvex_open_lightbox({ imageUrl }) {
      if (imageUrl) options.setLightboxImage(imageUrl);
    },
    orvex_open_panorama_viewer({ nodeId, source }) {
      const node = document.node(nodeId);
      if (!node) return;
      const isPanorama = node.data.nodeKind === 'panorama';
      const shown = typeof source === 'string' ? source : isPanorama ? upstreamPanorama(node) : undefined;
      options.openPanoramaFromNode(node, shown);
    },
    orvex_open_param_settings: () => options.setParamSettings({}),
  });
}
