import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openCaller } from '@tests/builders/hostChannels';
import type { HostMember } from '@/common/bridge/api';
import { channelOf } from '@/common/bridge/members';
import { type Caller, createChannels } from '@/host/channels';
import { getFfmpegPath } from '@/host/companionPrograms';
import { registerMediaOpsHandlers } from '@/host/media/mediaOpsHandlers';
import { registerPromptReverseHandlers } from '@/host/media/promptReverse/family';
import { createHostStorage } from '@/host/storage/hostStorage';
import { markerOf } from '@/host/storage/rootPresence';

const ffmpeg = (args: readonly string[]) =>
  execFileSync(getFfmpegPath(), ['-v', 'error', '-y', ...args], { maxBuffer: 1e9 });

/** A host that only makes media, in a folder whose name needs care, and a page that asks it. */
export function openMediaHost(push: Caller['push'] = () => {}) {
  const folder = mkdtempSync(join(tmpdir(), "media 'ops' "));
  const paths = { jobs: join(folder, 'jobs') };
  const rootPath = join(folder, 'root');
  mkdirSync(rootPath);
  writeFileSync(markerOf(rootPath), '');
  const storage = createHostStorage({ userData: folder, install: '/opt/tavrel' });
  const channels = createChannels();
  for (const register of [registerMediaOpsHandlers, registerPromptReverseHandlers])
    register(channels, { storage, paths, getFfmpegPath });
  const { caller, closePage } = openCaller(push);
  return {
    folder,
    jobs: paths.jobs,
    storage,
    rootPath,
    // biome-ignore lint/suspicious/noExplicitAny: each case reads the answer of its own job
    call: (member: HostMember, request: unknown): Promise<any> =>
      channels.call(caller, channelOf(member), [request]),
    channels,
    closePage,
    /** Makes a medium from filter sources; `options` are split at their blanks. */
    make(name: string, sources: readonly string[], options = ''): string {
      const path = join(folder, name);
      const inputs = sources.flatMap(source => ['-f', 'lavfi', '-i', source]);
      ffmpeg([...inputs, ...options.split(' ').filter(Boolean), path]);
      return path;
    },
    /** "h264 160x90+aac 2s", with the length in halves of a second. */
    probe(file: string | Uint8Array): string {
      const path = typeof file === 'string' ? file : join(folder, 'answer');
      if (typeof file !== 'string') writeFileSync(path, file);
      const answer = execFileSync('ffprobe', [
        ...['-v', 'error', '-of', 'json', '-show_streams', '-show_format'],
        path,
      ]);
      const { streams, format } = JSON.parse(answer.toString());
      const kinds = streams.map(({ codec_name, width, height }: Record<string, string>) =>
        width ? `${codec_name} ${width}x${height}` : codec_name,
      );
      return `${kinds.join('+')} ${Math.round(format.duration * 2) / 2}s`;
    },
    close: () => rmSync(folder, { recursive: true }),
  };
}

/** Eight stripes that give the frame's number in binary, the lowest bit on the left. No codec changes that. */
export const countingPicture = (fps: string | number, seconds: number, size = '128x72') =>
  `color=s=8x2:r=${fps}:d=${seconds},format=yuv420p,` +
  `geq=lum='16+219*mod(floor(N/pow(2,X)),2)':cb=128:cr=128,scale=${size.replace('x', ':')}:flags=neighbor,setsar=1`;

/** The number that each frame of such a film shows; `asPlayed`, a frame that comes late leaves a gap to the one before. */
export function readFrameNumbers(path: string, { asPlayed = false } = {}): number[] {
  const filter = 'format=gray,scale=8:1:flags=area';
  const mode = asPlayed ? 'cfr' : 'passthrough';
  const bytes = ffmpeg(['-i', path, '-fps_mode', mode, '-vf', filter, '-f', 'rawvideo', '-']);
  return Array.from({ length: bytes.length / 8 }, (_, frame) =>
    bytes
      .subarray(frame * 8, frame * 8 + 8)
      .reduce((sum, brightness, bit) => sum + (brightness > 128 ? 2 ** bit : 0), 0),
  );
}

/** The colour of a film's first picture at a place, as browsers show a film that says BT.709. */
export function readColour(path: string, x: number, y: number): number[] {
  const filter = `scale=in_color_matrix=bt709,format=rgb24,crop=1:1:${x}:${y}`;
  return [...ffmpeg(['-i', path, '-frames:v', '1', '-vf', filter, '-f', 'rawvideo', '-'])];
}

/** The seconds at which a file's sound sets in after a silence; `asPlayed`, holes in its time stamps are left out. */
export function readOnsets(path: string, { asPlayed = false } = {}): number[] {
  const filter = asPlayed ? 'asetpts=N/SR/TB,aresample=8000' : 'aresample=8000:first_pts=0';
  const raw = ffmpeg(['-i', path, '-af', filter, '-ac', '1', '-f', 's16le', '-']);
  const found: number[] = [];
  let lastLoud = Number.NEGATIVE_INFINITY;
  for (let index = 0; index * 2 < raw.length; index++) {
    if (Math.abs(raw.readInt16LE(index * 2)) < 3000) continue;
    if (index - lastLoud > 8000 / 20) found.push(index / 8000);
    lastLoud = index;
  }
  return found;
}
