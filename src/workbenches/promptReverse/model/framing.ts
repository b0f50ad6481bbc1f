import type { Fields, Storyboard } from '../records';
import { recordsIn, textOf } from './values';

const showsAll = /全景|远景|全身|(由|从)[^；]+(到|至)/;

const framings = [
  {
    shot: /头胸部|头部与胸|头部胸像|(面部|脸部|头部|头像).{0,4}特写|特写.{0,6}(面部|脸部|头部)/,
    /** Descriptions that contradict this framing. */
    others: /(画面|镜头).{0,8}(脚部|双脚|小腿).{0,8}(局部|特写)|(脚部|双脚)特写/,
    conflict: '镜头描述为头胸部，表演阶段却描述脚部特写',
  },
  {
    shot: /(脚部|双脚|小腿).{0,4}(特写|局部)|特写.{0,6}(脚部|双脚)/,
    others: /(画面|镜头).{0,8}(面部|头部|头像).{0,8}(局部|特写)|(面部|头部)特写/,
    conflict: '镜头描述为脚部，表演阶段却描述面部特写',
  },
];

/** Says how a description of the acting contradicts the shot's framing; the empty text when it doesn't. */
export function shotPerformanceConflict(storyboard: Storyboard, phase: Fields): string {
  const framing = [
    textOf(storyboard.shot_type),
    textOf(storyboard.view_angle),
    ...recordsIn(storyboard.subjects).map(({ appearance }) => textOf(appearance)),
  ].join('；');
  if (showsAll.test(framing)) return '';
  const [, cutTo = ''] = /(?:切换为|切到|切入|切换到)(.*)/s.exec(textOf(phase.action_transition)) ?? [];
  const acting = `${textOf(phase.body_pose_and_action)}；${cutTo}`;
  return framings.find(({ shot, others }) => shot.test(framing) && others.test(acting))?.conflict ?? '';
}
