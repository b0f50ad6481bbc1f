/*
 * Turns loose frames from the editor's page into calls of the studio's services, and their
 * outcomes into response frames. The services are first laid out as a table from method name to
 * handler, built once per host. A request then passes its gates in order: a known method,
 * parameters that are an object, the method's own check, and a handler that is present. The
 * response is returned and not sent, so this code needs no port or window.
 */
import {
  BRIDGE_PROTOCOL_VERSION,
  type BridgeErrorCode,
  type BridgeResponse,
} from '@/common/cutBridge/frames';
import type { BridgeMethod, BridgeParams, BridgeResult } from '@/common/cutBridge/methods';
import { bridgeMethodTable, isBridgeMethod } from '@/common/cutBridge/methodTable';
import { isRecord } from '@/common/isRecord';
import { humanizeErrorText } from '@/models/errors/errorText';

/**
 * A service may answer at once or with a promise, since the host awaits both alike.
 */
type Service<Method extends BridgeMethod> = (
  params: BridgeParams<Method>,
) => BridgeResult<Method> | Promise<BridgeResult<Method>>;

export interface JianyingServices {
  getRoot: Service<'jianying.getRoot'>;
  pickRoot: Service<'jianying.pickRoot'>;
  begin: Service<'jianying.begin'>;
  putFile: Service<'jianying.putFile'>;
  commit: Service<'jianying.commit'>;
  abort: Service<'jianying.abort'>;
  reveal: Service<'jianying.reveal'>;
}

/** The services that the studio offers the editor's page. A method whose service is left out is answered as unknown. */
export type CutHostServices = Partial<{
  /**
   * Takes two plain arguments and not the parameters object, so routesOf wraps it.
   */
  toast(type: BridgeParams<'ui.toast'>['type'], message: string): void;
  confirm: Service<'ui.confirm'>;
  telemetry: Service<'telemetry.op'>;
  reportError: Service<'error.report'>;
  closeWorkbench: Service<'workbench.close'>;
  searchSounds: Service<'sounds.search'>;
  listAssets: Service<'assets.list'>;
  fetchAssetBytes: Service<'assets.fetch'>;
  listCanvasMedia: Service<'canvas.listMedia'>;
  fetchCanvasMedia: Service<'canvas.fetch'>;
  pickSavePath: Service<'export.pickSavePath'>;
  deliverExport: Service<'export.deliver'>;
  transcribe: Service<'transcribe'>;
  jianying: JianyingServices;
}>;

/**
 * The mapped return type asks for a row per BridgeMethod, so a method that joins the protocol
 * without a row here fails to compile.
 */
function routesOf({ toast, jianying, ...services }: CutHostServices): {
  [Method in BridgeMethod]: Service<Method> | undefined;
} {
  // A service that was left out leaves undefined in its row, which handleMessage answers as an
  // unknown method. The functions are taken off their objects, so a service must not rely on its
  // own "this".
  return {
    'ui.toast': toast && (({ type, message }) => toast(type, message)),
    'ui.confirm': services.confirm,
    'telemetry.op': services.telemetry,
    'error.report': services.reportError,
    'workbench.close': services.closeWorkbench,
    'sounds.search': services.searchSounds,
    'assets.list': services.listAssets,
    'assets.fetch': services.fetchAssetBytes,
    'canvas.listMedia': services.listCanvasMedia,
    'canvas.fetch': services.fetchCanvasMedia,
    'export.pickSavePath': services.pickSavePath,
    'export.deliver': services.deliverExport,
    transcribe: services.transcribe,
    'jianying.getRoot': jianying?.getRoot,
    'jianying.pickRoot': jianying?.pickRoot,
    'jianying.begin': jianying?.begin,
    'jianying.putFile': jianying?.putFile,
    'jianying.commit': jianying?.commit,
    'jianying.abort': jianying?.abort,
    'jianying.reveal': jianying?.reveal,
  };
}

/** Checks each request of the page and hands it to its service. */
export function createWorkbenchBridgeHost(services: CutHostServices) {
  const routes = routesOf(services);

  /** Answers a request, and never fails. Nothing for a frame that is no request. */
  async function handleMessage(frame: unknown): Promise<BridgeResponse | undefined> {
    if (!isRecord(frame) || frame.kind !== 'req') return undefined;
    // A request without a numeric id is still answered, under -1.
    const id = typeof frame.id === 'number' ? frame.id : -1;
    const failure = (code: BridgeErrorCode, message: string): BridgeResponse => ({
      kind: 'res',
      id,
      ok: false,
      error: { code, message },
    });
    // The check and the service both run inside, so an exception from either becomes a HOST_ERROR
    // response and handleMessage still resolves.
    try {
      const { method } = frame;
      if (!isBridgeMethod(method)) return failure('UNKNOWN_METHOD', `未知方法：${String(method)}`);
      const { check, needsNoParams } = bridgeMethodTable[method];
      // A method that needs no parameters gets an empty object if the frame brings none, so its
      // check runs all the same. For the others the value is falsy here, and the next line words
      // the fault.
      const params = isRecord(frame.params) ? frame.params : needsNoParams && {};
      const fault = params ? check(params) : `${method} 的 params 必须是对象`;
      if (fault) return failure('BAD_PARAMS', fault);
      const service = routes[method];
      if (!service) return failure('UNKNOWN_METHOD', `未处理的方法：${method}`);
      // At this point the method is one of many for the compiler, which can't tie the checked
      // parameters to the chosen service; hence the cast.
      const result = await service(params as never);
      // A service that gives back nothing leaves the result key out, while null is sent as a
      // result.
      return { kind: 'res', id, ok: true, ...(result !== undefined && { result }) };
    } catch (error) {
      return failure('HOST_ERROR', humanizeErrorText(error));
    }
  }
  return { handleMessage, protocolVersion: BRIDGE_PROTOCOL_VERSION };
}
