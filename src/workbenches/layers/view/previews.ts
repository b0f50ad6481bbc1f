import { create } from 'zustand';

const recolorPreviewRegistry = create<Readonly<Record<string, string>>>(() => ({}));

const previewKey = (nodeId: string, layerId: string) => `${nodeId} ${layerId}`;

/** Shows a picture in place of a layer's bitmap while the user tries out a change. */
export function showLayerPreview(nodeId: string, layerId: string, picture: Blob): void {
  const key = previewKey(nodeId, layerId);
  const before = recolorPreviewRegistry.getState()[key];
  recolorPreviewRegistry.setState({ [key]: URL.createObjectURL(picture) });
  if (before) URL.revokeObjectURL(before);
}

export function dropLayerPreview(nodeId: string, layerId: string): void {
  const key = previewKey(nodeId, layerId);
  const { [key]: shown, ...others } = recolorPreviewRegistry.getState();
  if (!shown) return;
  recolorPreviewRegistry.setState(others, true);
  URL.revokeObjectURL(shown);
}

export const useLayerPreview = (nodeId: string, layerId: string): string | undefined =>
  recolorPreviewRegistry(shown => shown[previewKey(nodeId, layerId)]);
