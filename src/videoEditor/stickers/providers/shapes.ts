/*
 * Offers the editor's registered graphics as stickers and finds the graphic behind a shape's
 * sticker id. Browsing and searching list registered graphics only, whereas looking up an id also
 * accepts the fallback keys. Previews are drawn from the preset that was found, with a rectangle
 * standing in for an unknown one.
 */
import { getGraphicDefinition, graphicRegistry, registerGraphics } from '../../graphics/graphicRegistry';
import { renderGraphicThumbnail } from '../../graphics/thumbnails';
import type { ElementParams } from '../../model/params';
import type { StickerProvider } from '../records';
import { buildStickerId, readStickerId } from '../stickerId';
import { listing } from './listing';

/**
 * The shapeKey goes into the sticker id, and definitionId names the graphic to draw. They are
 * equal for a registered graphic but may differ for a fallback: 'triangle' is a 'polygon' with 3
 * sides.
 */
export interface ShapePreset {
  shapeKey: string;
  name: string;
  definitionId: string;
  /** In place of the definition's defaults. */
  params?: ElementParams;
}

/** Keys that stored ids may have, though no graphic is registered under them. */
const SHAPE_PRESET_FALLBACKS: readonly ShapePreset[] = [
  { shapeKey: 'square', name: '正方形', definitionId: 'rectangle' },
  { shapeKey: 'circle', name: '圆形', definitionId: 'ellipse' },
  { shapeKey: 'triangle', name: '三角形', definitionId: 'polygon', params: { sides: 3 } },
  { shapeKey: 'hexagon', name: '六边形', definitionId: 'polygon', params: { sides: 6 } },
  { shapeKey: 'diamond', name: '菱形', definitionId: 'polygon', params: { sides: 4 } },
  { shapeKey: 'star', name: '星形', definitionId: 'star' },
];

export function listShapePresets(): ShapePreset[] {
  // The graphics have to be registered before the registry is read, and callers don't need to see
  // to it.
  registerGraphics();
  return graphicRegistry.getAll().map(({ id, name }) => ({ shapeKey: id, name, definitionId: id }));
}

export function findShapePreset(shapeKey: string): ShapePreset | null {
  // Registered graphics come first, so a fallback counts only while no graphic has its key.
  return (
    [...listShapePresets(), ...SHAPE_PRESET_FALLBACKS].find(preset => preset.shapeKey === shapeKey) ?? null
  );
}

export function shapePresetForSticker(stickerId: string): ShapePreset | null {
  const parts = readStickerId(stickerId);
  // Null for a malformed id too, since readStickerId doesn't throw; callers can pass any text.
  return parts?.providerId === 'shapes' ? findShapePreset(parts.providerValue) : null;
}

export function shapePreviewUrl({ shapeKey }: { shapeKey: string }): string {
  return renderGraphicThumbnail(findShapePreset(shapeKey) ?? { definitionId: 'rectangle' });
}

/** The editor's graphics, offered among the stickers. Adding one makes a graphic element. */
export const shapesProvider: StickerProvider = {
  id: 'shapes',
  ...listing({
    // A match in the name or in one keyword is enough. The empty query is part of every word, so
    // browsing gets all presets.
    find: query =>
      listShapePresets().filter(preset =>
        [preset.name, ...getGraphicDefinition(preset).keywords].some(word =>
          word.toLowerCase().includes(query),
        ),
      ),
    toItem: ({ shapeKey, name, definitionId, params = {} }) => ({
      id: buildStickerId({ providerId: 'shapes', providerValue: shapeKey }),
      provider: 'shapes',
      name,
      previewUrl: shapePreviewUrl({ shapeKey }),
      metadata: { definitionId, params },
    }),
  }),
  // An id of another provider or with an unknown key asks for the 'rectangle' preview, so an
  // address is still returned.
  resolveUrl: ({ stickerId }) =>
    shapePreviewUrl(shapePresetForSticker(stickerId) ?? { shapeKey: 'rectangle' }),
};
