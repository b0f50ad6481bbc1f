import { addArkTaskRoutes } from '../models/arkTasks';
import { addChatRoutes } from '../models/chat';
import { addGatewayTaskRoutes } from '../models/gatewayTasks';
import { addImageRoutes } from '../models/images';
import { addVideoCreateRoutes } from '../models/videoCreate';
import { addVideoGenerationRoutes } from '../models/videoGenerations';
import { addVideoMaterialRoutes } from '../models/videoMaterial';
import { addVideoRoutes } from '../models/videos';
import { json } from '../router';
import type { SandboxContext } from '../server';
import { createSubmissions } from '../submissions';

/** The model gateways. Each protocol has its own module in `models`. */
export function addModelRoutes(context: SandboxContext): void {
  const addSubmission = createSubmissions(context);
  addChatRoutes(context);
  addImageRoutes(context, addSubmission);
  addVideoRoutes(context, addSubmission);
  addVideoCreateRoutes(context, addSubmission);
  addVideoGenerationRoutes(context, addSubmission);
  addArkTaskRoutes(context, addSubmission);
  addVideoMaterialRoutes(context);
  addGatewayTaskRoutes(context, addSubmission);
  // What was accepted and would have been charged, for tests that count it.
  context.router.on('GET /_sandbox/tasks', () => json(context.tasks.list()));
}
