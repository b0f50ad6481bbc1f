/** Runs beside the page, so that no sound is lost while the page is busy. */

declare abstract class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: unknown): void;

/**
 * Must stay a multiple of the 128 frames that the browser hands over per call: 32 calls fill a
 * block exactly, and the equality test in process relies on that.
 */
const blockFrames = 4096;

class GatherBlocks extends AudioWorkletProcessor {
  private block = new Float32Array(blockFrames);
  private filled = 0;

  process(inputs: Float32Array<ArrayBuffer>[][]): boolean {
    const samples = inputs[0]?.[0];
    if (!samples) return true;
    this.block.set(samples, this.filled);
    this.filled += samples.length;
    if (this.filled === blockFrames) {
      this.port.postMessage(this.block, [this.block.buffer]);
      // The transfer detached the old buffer, so writing needs a new one.
      this.block = new Float32Array(blockFrames);
      this.filled = 0;
    }
    return true;
  }
}

registerProcessor('gather-blocks', GatherBlocks);
