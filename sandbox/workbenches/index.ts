/**
 * The workbenches' own routes, a file for each: its function takes the `SandboxContext`. One line here adds it. These
 * routes come before those of the models, so that they can claim a path of their own below a general one.
 */
export { addAgentRoutes } from '../agent/routes';
export { addMarketRoutes } from '../market';
export { addAvatarTextRoutes } from './avatarTexts';
export { addComicRoutes } from './comic';
export { addImageToolRoutes } from './imageTools';
export { addLayerRoutes } from './layers';
export { addModelFileRoutes } from './modelFiles';
export { addMusicRoutes } from './music';
export { addPromptReverseRoutes } from './promptReverse/routes';
export { addRewritingRoutes } from './rewritings';
export { addSpeechVoiceRoutes } from './speechVoices';
