import type { CanvasNode } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { type AssetStore, importPackageAssets } from './importAssets';
import { createPackingContext, packNode } from './packNodes';
import { unpackNode } from './unpackNodes';

const log = createLog('crossProject');

async function migrateNode(node: CanvasNode, assets: AssetStore): Promise<CanvasNode> {
  const context = createPackingContext();
  const packed = await packNode(node, context);
  if (context.media.size === 0) return node;
  const media = [...context.media.values()].map(({ asset, source }) => ({
    asset,
    writeTo: async (sink: WritableStream<Uint8Array>) => (await source.open()).pipeTo(sink),
  }));
  return unpackNode(packed, await importPackageAssets(media, assets));
}

/**
 * Gives nodes that come from another project copies of their media below this device's storage root. A node whose media
 * can't be copied keeps their addresses. The browser edition has one store for all projects.
 */
export async function migrateNodesAcrossProjects(
  nodes: readonly CanvasNode[],
  assets: AssetStore,
): Promise<CanvasNode[]> {
  if (platformHost.kind === 'web' || !platformMedia().saveAssetFile) return [...nodes];
  const migrated: CanvasNode[] = [];
  for (const node of nodes) {
    migrated.push(
      await migrateNode(node, assets).catch(error => {
        log.warn('节点资产迁移失败,按原样透传', node.id, error);
        return node;
      }),
    );
  }
  return migrated;
}
