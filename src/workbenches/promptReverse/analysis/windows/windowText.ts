import type { PromptReverseVideoPrompts } from '@/platform/features/promptReverse/videoPrompts';
import { fillTemplate } from '../../config/templates';
import { estimatedSeconds } from '../../model/values';
import type { Fields, Interval, PromptReverseOptions } from '../../records';

interface WindowQuestion {
  durationMs: number;
  window: Interval;
  /** Describes the sheet's cells. */
  frameManifest?: readonly object[];
  /** Describes the single frame that is sent instead of a sheet. */
  detailFrameManifest?: readonly object[];
  shotBoundariesMs?: readonly number[];
  options: Pick<PromptReverseOptions, 'sceneMode' | 'subtitlesEnabled'>;
  prompts: PromptReverseVideoPrompts;
}

/** The answer that is expected, with an example of each list's entries. */
function answerTemplate(durationMs: number, { startMs, endMs }: Interval, subtitlesEnabled: boolean): Fields {
  const times = { start_ms: startMs, end_ms: endMs };
  const subtitle = {
    text: '原片画面中清晰可辨的字幕原文',
    ...times,
    location: '实际画面位置',
    style: '可观察的字色、描边、字号与排版',
    evidence: '可见字幕对应的帧编号及时间依据',
  };
  return {
    duration_ms: durationMs,
    subjects: ['主体的身份特征、外貌与服饰'],
    actions: ['主要动作'],
    scenes: ['场景与环境'],
    objects: ['重要的物品'],
    camera: ['整体的镜头语言'],
    lighting: ['光线的方向、软硬与色温'],
    visual_style: ['画面风格'],
    rendering_style: ['质感'],
    color_grading_and_filter: ['色调与滤镜'],
    storyboards: [
      {
        number: 1,
        ...times,
        estimated_seconds: estimatedSeconds(startMs, endMs),
        shot_type: '景别',
        view_angle: '视角',
        camera_movement: '机位或镜头的运动',
        subject_movement: '主体自身的运动',
        motion_evidence: '看得见的依据',
        motion_phases: [],
        action: '动作',
        action_phases: [
          {
            ...times,
            facial_expression: '表情',
            eyes_and_gaze: '视线',
            mouth: '口型',
            body_pose_and_action: '身体动作',
          },
        ],
        subjects: [{ appearance: '外貌', clothing: '服饰', hair: '发型', expression_and_gaze: '表情与视线' }],
        scene: '场景',
        visible_texts: [{ text: '画面中的文字', location: '位置', purpose: '用途', type: '类型' }],
        dialogue_segments: [{ ...times, type: 'dialogue', text: '说出的话', speaker: '说话的人' }],
        ...(subtitlesEnabled && { subtitles: [subtitle], subtitle_uncertainties: [] }),
        rendering_and_effects: '质感与特效',
        color_grading_and_filter: '色调与滤镜',
        aesthetic: '美感',
        lighting: '光线',
        lighting_profile: {
          direction: '方向',
          quality: '软硬',
          color: '色温',
          contrast: '反差',
          source: '光源',
        },
      },
    ],
  };
}

/** Asks for the storyboards of one stretch of a film. */
export function buildWindowUserText(question: WindowQuestion): string {
  const { durationMs, window, frameManifest = [], options, prompts } = question;
  const startMs = Math.max(0, Math.trunc(window.startMs));
  const endMs = Math.min(durationMs, Math.max(startMs + 1, Math.trunc(window.endMs)));
  const { subtitlesEnabled, sceneMode } = options;
  const material = {
    frame_manifest: frameManifest,
    shot_boundaries_ms: question.shotBoundariesMs ?? [],
    motion_frame_manifest: [],
    detail_frame_manifest: question.detailFrameManifest ?? [],
  };
  return [
    frameManifest.length > 0 ? prompts.layoutSheet : prompts.layoutDetail,
    prompts.bodyBeforeMotionRule,
    prompts.motionPhaseRule,
    prompts.bodyAfterMotionRule,
    fillTemplate(prompts.windowInstructionTemplate, { start: startMs, end: endMs }),
    prompts.bodyAfterWindow,
    subtitlesEnabled ? prompts.subtitleAnalysisRule : prompts.subtitleOffSentence,
    prompts.bodyTail,
    sceneMode === 'commerce' ? prompts.commerceFocus : prompts.generalFocus,
    prompts.closing,
    JSON.stringify(material),
    JSON.stringify(answerTemplate(durationMs, { startMs, endMs }, subtitlesEnabled)),
  ].join('');
}
