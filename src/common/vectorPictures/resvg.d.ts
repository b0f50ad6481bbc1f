/** The part of the library that the studio uses. */
declare module '@resvg/resvg-wasm' {
  export function initWasm(module: Promise<Response>): Promise<void>;
  export class Resvg {
    constructor(svg: string, options?: { fitTo: { mode: 'width' | 'height'; value: number } });
    readonly width: number;
    readonly height: number;
    render(): { asPng(): Uint8Array };
  }
}
