import { timelineHasAudio } from '../model/sound';
import type { DiagnosticsManager } from './managers/DiagnosticsManager';

export function registerEditorDiagnostics({ diagnostics }: { diagnostics: DiagnosticsManager }): void {
  diagnostics.register({
    id: 'transcription.no_audio',
    scope: 'transcription',
    severity: 'caution',
    message: '未检测到音频，请先在时间线上添加带音频的片段。',
    check({ scenes, media }) {
      const scene = scenes.getActiveSceneOrNull();
      return scene !== null && !timelineHasAudio({ tracks: scene.tracks, mediaAssets: media.getAssets() });
    },
  });
}
