import libraryUrl from '/node_modules/@techstark/opencv-js/dist/opencv.js?url';

/** A picture or a mask in the library's own memory. */
export interface Mat {
  data: Uint8Array;
  data32S: Int32Array;
  delete(): void;
}

interface MatVector {
  size(): number;
  get(index: number): Mat;
  delete(): void;
}

/** The functions of the library that the studio uses. */
export interface OpenCv {
  Mat: new (rows?: number, columns?: number, type?: number) => Mat;
  MatVector: new () => MatVector;
  Rect: new (x: number, y: number, width: number, height: number) => object;
  CV_8UC1: number;
  CV_8UC3: number;
  GC_INIT_WITH_MASK: number;
  RETR_EXTERNAL: number;
  CHAIN_APPROX_SIMPLE: number;
  grabCut(
    image: Mat,
    mask: Mat,
    rect: object,
    background: Mat,
    foreground: Mat,
    rounds: number,
    mode: number,
  ): void;
  findContours(mask: Mat, contours: MatVector, hierarchy: Mat, mode: number, method: number): void;
  approxPolyDP(curve: Mat, simpler: Mat, tolerance: number, isClosed: boolean): void;
}

/**
 * Takes the compiled program out of the script, which contains it as text and would decode it four times as slowly.
 * Nothing where the browser can't do that.
 */
function takeProgram(script: string) {
  const [before, program, after] = script.split(/data:application\/octet-stream;base64,(AGFz[^"]*)/);
  const { fromBase64 } = Uint8Array as unknown as { fromBase64?(text: string): Uint8Array };
  return program && fromBase64 && { script: `${before}${after}`, wasmBinary: fromBase64(program) };
}

/**
 * Loads the library as a plain script: it builds functions from text, which only workers may do here, and sets globals,
 * which modules can't. The answer is wrapped, since the library's object has a `then`.
 */
export async function loadOpenCv(): Promise<{ cv: OpenCv }> {
  const response = await fetch(libraryUrl);
  if (!response.ok) throw new Error(`opencv.js: ${response.status}`);
  const scope: { cv?: () => OpenCv & { onRuntimeInitialized?(): void } } = {};
  const whole = await response.text();
  const { script, ...Module } = takeProgram(whole) || { script: whole };
  new Function('Module', script).call(scope, Module);
  const cv = scope.cv?.();
  if (!cv) throw new Error('opencv.js did not start');
  if (!cv.Mat) await new Promise<void>(resolve => Object.assign(cv, { onRuntimeInitialized: resolve }));
  return { cv };
}
