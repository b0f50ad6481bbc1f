/*
 * Passes sound through one stereo gain node, which feeds the speakers and, beside them, a splitter
 * with an analyser for each side. The meter therefore follows the master volume.
 */
import { peakAmplitude } from './samples';

const LEVEL_BLOCK = 1024;

/** The way to the speakers: the master volume, and a level meter behind it. */
export class SoundOutput {
  readonly context = new AudioContext();
  /**
   * Two explicit channels spread a mono source over both sides; otherwise the right meter would
   * stay at zero.
   */
  readonly masterGain = new GainNode(this.context, { channelCount: 2, channelCountMode: 'explicit' });
  /**
   * Both sides share this buffer, so a side's peak must be taken before the other side is read.
   */
  private readonly levelSamples = new Float32Array(LEVEL_BLOCK);
  private readonly levelAnalysers: [left: AnalyserNode, right: AnalyserNode];

  constructor() {
    const splitter = new ChannelSplitterNode(this.context, { numberOfOutputs: 2 });
    const analyse = (side: number) => {
      const analyser = new AnalyserNode(this.context, { fftSize: LEVEL_BLOCK });
      splitter.connect(analyser, side);
      return analyser;
    };
    this.levelAnalysers = [analyse(0), analyse(1)];
    this.masterGain.connect(splitter);
    this.masterGain.connect(this.context.destination);
  }

  getLevels(): [left: number, right: number] {
    const level = (analyser: AnalyserNode) => {
      analyser.getFloatTimeDomainData(this.levelSamples);
      return peakAmplitude(this.levelSamples);
    };
    return [level(this.levelAnalysers[0]), level(this.levelAnalysers[1])];
  }
}
