// The library's own types come with declarations for the graphics card that change those of every page. This is what
// we use of it.
declare module '*/human.esm.js' {
  export interface HumanConfig {
    backend: 'wasm';
    /** A folder, or the address of each file by its name. */
    wasmPath: string | Record<string, string>;
    modelBasePath: string;
    cacheModels: boolean;
    cacheSensitivity: number;
    skipAllowed: boolean;
    debug: boolean;
    filter: object;
    gesture: object;
    body: object;
    hand: object;
    segmentation: object;
    face: object;
    object: object;
  }

  /** A box by left, top, width and height, in fractions of the picture. */
  type Box = [number, number, number, number];

  export class Human {
    constructor(config: Partial<HumanConfig>);
    load(): Promise<void>;
    models: { loaded(): string[] };
    detect(picture: ImageData): Promise<{
      /** Landmarks are in pixels. */
      face: { boxRaw: Box; boxScore: number; annotations: { nose?: [number, number][] } }[];
      object: { boxRaw: Box; score: number; label: string }[];
    }>;
  }
}
