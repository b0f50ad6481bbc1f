/*
 * Registers the model protocols' routes on the sandbox's router by handing one shared `context` to
 * a registering function per protocol. Many of them also receive `addSubmission` as a second
 * argument, the same function that the context carries. The calls run once, from top to bottom,
 * and that order matters where two routes could match one path. Last comes a route of the
 * sandbox's own, which lists `context.tasks`.
 */
import type { SandboxContext } from '../context';
import { addAnthropicRoutes } from '../models/anthropic';
import { addArkTaskRoutes } from '../models/arkTasks';
import { addChatRoutes } from '../models/chat';
import { addDashScopeRoutes } from '../models/dashScope';
import { addDrawRoutes } from '../models/drawTasks';
import { addGatewayAppRoutes } from '../models/gatewayApps';
import { addGatewayTaskRoutes } from '../models/gatewayTasks';
import { addGeminiRoutes } from '../models/gemini';
import { addImageRoutes } from '../models/images';
import { addKlingLipSyncRoutes } from '../models/klingLipSync';
import { addKlingVideoRoutes } from '../models/klingVideos';
import { addKlingVoiceRoutes } from '../models/klingVoices';
import { addMidjourneyRoutes } from '../models/midjourney';
import { addRelayedVideoRoutes } from '../models/relayedVideos';
import { addResponsesRoutes } from '../models/responses';
import { addSpeechRoutes } from '../models/speech';
import { addSunoRoutes } from '../models/suno';
import { addTranscriptionRoutes } from '../models/transcriptions';
import { addVideoCreateRoutes } from '../models/videoCreate';
import { addVideoGenerationRoutes } from '../models/videoGenerations';
import { addVideoMaterialRoutes } from '../models/videoMaterial';
import { addVideoRoutes } from '../models/videos';
import { json } from '../router';

/** The model gateways. Each protocol has its own module in `models`. */
export function addModelRoutes(context: SandboxContext): void {
  // Taken off the context as a bare function, so the modules call it without a receiver and it
  // can't count on `this` being the context.
  const { addSubmission } = context;
  addChatRoutes(context);
  addAnthropicRoutes(context);
  addResponsesRoutes(context);
  addGeminiRoutes(context, addSubmission);
  addImageRoutes(context, addSubmission);
  addDrawRoutes(context, addSubmission);
  addMidjourneyRoutes(context, addSubmission);
  addVideoRoutes(context, addSubmission);
  addVideoCreateRoutes(context, addSubmission);
  addVideoGenerationRoutes(context, addSubmission);
  addArkTaskRoutes(context, addSubmission);
  addVideoMaterialRoutes(context);
  addKlingVoiceRoutes(context);
  addKlingVideoRoutes(context, addSubmission);
  addKlingLipSyncRoutes(context, addSubmission);
  addRelayedVideoRoutes(context, addSubmission);
  addDashScopeRoutes(context);
  addTranscriptionRoutes(context);
  addSunoRoutes(context, addSubmission);
  // Speech comes before the other tasks, whose route takes any category.
  addSpeechRoutes(context, addSubmission);
  addGatewayAppRoutes(context, addSubmission);
  // A new module whose path would also fit a route that takes any category has to be registered
  // above that route, as speech is.
  addGatewayTaskRoutes(context, addSubmission);
  // The tasks that were accepted and would have been charged, for tests that count them.
  context.router.on('GET /_sandbox/tasks', () => json(context.tasks.list()));
}
