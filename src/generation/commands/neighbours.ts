import type { CanvasNode } from '@/canvas/model/records';
import { createSeams } from '@/common/seams';

export interface EmotionPreset {
  key: string;
  label: string;
  row: number;
  col: number;
  text: string;
}

/** The image tools' vocabulary and prompts, so that the agent asks for just what their panels would. */
export interface ImageToolPrompts {
  /** The directions of light, "front" among them. */
  lightDirections: readonly string[];
  buildLightingPrompt(light: {
    direction: string;
    brightness: number;
    colorTemp: number;
    rimLight: boolean;
  }): string;
  /** The names of shots, "与原图相同" among them. */
  shotNames: readonly string[];
  buildMultiAnglePrompt(camera: { rotation: number; tilt: number; shot: string; wideAngle: boolean }): string;
  emotionPresets: readonly EmotionPreset[];
  /** Uses the texts that the site has configured, if there are any. */
  buildEmotionPrompt(preset: EmotionPreset, output: { width: number; height: number }): Promise<string>;
  /** The expression's cell of the atlas, as a data URL. */
  cropEmotionFrame(row: number, col: number): Promise<string>;
}

/** Functions of the workbenches that the agent's commands need. */
export interface CommandNeighbours {
  loadImageTools(): Promise<ImageToolPrompts | undefined>;
  /** The newest failed prompt-reverse result of a source that can go on from a checkpoint. */
  findResumableReverseNode(nodes: readonly CanvasNode[], sourceId: string): string | undefined;
  /** The ids of a deck's cards, the one on top first; none for other nodes. */
  deckCards(nodeId: string): string[];
}

export const { neighbours, connect: connectAgentNeighbours } = createSeams<CommandNeighbours>(
  'generation/commands',
  {
    loadImageTools: async () => undefined,
    findResumableReverseNode: () => undefined,
    deckCards: () => [],
  },
);
