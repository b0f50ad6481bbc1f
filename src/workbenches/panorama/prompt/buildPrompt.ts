/*
 * Assembles the text for the image model from a format, a kind of place, the use of a reference
 * image, the user's scene and a fixed closing line. Each part stands on its own line, and parts
 * that do not apply disappear.
 */
import type { PanoramaMode, ReferenceMode, SceneType } from '../records';
import { adaptPromptForPanorama } from './adaptPrompt';

interface PanoramaPrompt {
  userPrompt: string;
  sceneType: SceneType;
  panoramaMode: PanoramaMode;
  hasReferenceImage: boolean;
  /**
   * Counts only together with hasReferenceImage; left out, it means 'scene-extend'.
   */
  referenceMode?: ReferenceMode;
}

const formats: Record<PanoramaMode, string> = {
  ve720:
    'Create a seamless 360-degree equirectangular panorama (2:1 projection). The left and right edges must join without a visible seam, the horizon stays level in the middle, and the zenith and nadir stay simple.',
  'long-strip':
    'Create one continuous, very wide horizontal panorama strip. Space, light and perspective run on without cuts from the left edge to the right edge, which join without a visible seam, so that several separate views can be taken from it.',
};

/**
 * The empty text for auto is dropped when the parts are joined, which leaves the place open.
 */
const places: Record<SceneType, string> = {
  auto: '',
  interior:
    'The scene is an interior: walls, openings and furniture surround the viewer at a believable scale.',
  exterior: 'The scene is an exterior: sky, ground and distance go on all around the viewer.',
};

const references: Record<ReferenceMode, string> = {
  'scene-extend':
    'Extend the place that the reference image shows into the whole panorama, with its architecture, materials and light.',
  'style-guide':
    'Take only colours, light and style from the reference image, not its composition or its subjects.',
};

/** Builds the prompt for the image model. */
export function buildPanoramaPrompt(prompt: PanoramaPrompt): string {
  const { userPrompt, panoramaMode, sceneType, hasReferenceImage, referenceMode = 'scene-extend' } = prompt;
  // A long strip keeps the user's wording: 'front view of a lake' is only trimmed there, but
  // rephrased for 've720'.
  const scene = panoramaMode === 've720' ? adaptPromptForPanorama(userPrompt) : userPrompt.trim();
  // For 've720' with auto, no reference and 'a quiet valley', three lines remain: format, scene
  // and closing. A blank prompt leaves only format and closing.
  return [
    formats[panoramaMode],
    places[sceneType],
    hasReferenceImage && references[referenceMode],
    scene,
    'No text, borders, frames or separate panels.',
  ]
    .filter(Boolean)
    .join('\n');
}
