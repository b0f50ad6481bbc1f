import { peakAmplitude } from './samples';

const LEVEL_BLOCK = 1024;
const STALL_MS = 500;

/** The way to the speakers: the master volume, and a level meter behind it. */
export class SoundOutput {
  readonly context = new AudioContext();
  readonly masterGain = new GainNode(this.context, { channelCount: 2, channelCountMode: 'explicit' });
  private lastTime = -1;
  private lastMove = 0;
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

  isRunning(): boolean {
    const { currentTime, state } = this.context;
    if (currentTime !== this.lastTime) [this.lastTime, this.lastMove] = [currentTime, performance.now()];
    return state === 'running' && performance.now() - this.lastMove < STALL_MS;
  }

  getLevels(): [left: number, right: number] {
    const level = (analyser: AnalyserNode) => {
      analyser.getFloatTimeDomainData(this.levelSamples);
      return peakAmplitude(this.levelSamples);
    };
    return [level(this.levelAnalysers[0]), level(this.levelAnalysers[1])];
  }
}
