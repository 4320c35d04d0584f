import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { withinTime } from '../../../core/helpers';
import { logger } from '../../../core/log';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../../core/sockets';
import { GroupsStore } from '../../../people';
import type { CallSession, CallSource } from '../../../rooms';
import { leaveGroupCallWhileLeaving } from '../../api';
import { CLOSE_AFTER_END_MS, closeOrNavigate } from '../../oneToOne/closeOrNavigate';
import { useWhenPageGoes, useWhenScreenGoes } from '../../oneToOne/useWhenPageGoes';
import { GROUP_JOIN_FAILED } from '../GroupCallSource';
import { forgetGroupCall } from '../openGroupCallWindow';

/** Nobody waits longer for the service to get out of a call. The request goes on. */
const LONGEST_WAIT_FOR_SERVICE_MS = 3000;

/**
 * The person's part in a group's call, from the join to the one end of its screen. Whatever ends it, the
 * service hears once that the person has left; unless it knows, or the person goes on elsewhere.
 */
export function useGroupCallSession(
  source: CallSource,
  { groupId, callSessionId }: { groupId?: string; callSessionId?: string },
) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [session, setSession] = useState<CallSession | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const hasLeft = useRef(false);
  const [isOver, setIsOver] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const sessionId = session?.sessionId || callSessionId;

  const join = useEffectEvent(async (isShown: () => boolean) => {
    try {
      const joined = await source.join();
      // Or the others would see somebody who isn't there.
      if (!isShown() || hasLeft.current) await source.leave(joined.sessionId);
      else setSession(joined);
    } catch (error) {
      if (isShown()) await fail(error);
    }
  });
  useEffect(() => {
    if (!groupId) return;
    let isShown = true;
    void join(() => isShown);
    return () => {
      isShown = false;
    };
  }, [groupId]);

  /** Answers at once to all who come later. */
  const leaveOnce = async (tellsService: boolean) => {
    if (hasLeft.current) return false;
    hasLeft.current = true;
    setIsOver(true);
    if (groupId) {
      GroupsStore.getState().clearGroupCallState(groupId);
      // In the main window the person could call nobody any more while the others go on.
      forgetGroupCall(groupId);
    }
    if (sessionId && tellsService) {
      await withinTime(source.leave(sessionId), LONGEST_WAIT_FOR_SERVICE_MS).catch((error) =>
        logger.call.error('Error al salir:', error),
      );
    }
    return true;
  };

  const leave = async ({ tellsService = true } = {}) => {
    if (await leaveOnce(tellsService)) await closeOrNavigate(navigate);
  };

  const fail = async (error: unknown) => {
    logger.call.error('❌ [GroupCall] No se pudo entrar:', error);
    const reason = error instanceof Error ? error.message : '';
    const isUnnamed = !reason || reason === GROUP_JOIN_FAILED;
    setProblem(isUnnamed ? t('groups.call.errorJoining') : reason);
    if (await leaveOnce(true)) setHasFailed(true);
  };
  const close = () => void closeOrNavigate(navigate);
  const closeAfterFailure = useEffectEvent(close);
  useEffect(() => {
    if (!hasFailed) return;
    // Whoever has gone back by then may be anywhere in the main window.
    const timer = setTimeout(() => closeAfterFailure(), CLOSE_AFTER_END_MS);
    return () => clearTimeout(timer);
  }, [hasFailed]);

  const heedEnd = useEffectEvent((event: MessagingEvents['group_call_ended']) => {
    if (event.call_session_id === sessionId) void leave({ tellsService: false });
  });
  useEffect(
    () =>
      addListeners<MessagingEvents>(messagingSocketService, {
        group_call_ended: (event) => heedEnd(event),
      }),
    [],
  );
  useWhenPageGoes(() => {
    if (sessionId && !hasLeft.current) leaveGroupCallWhileLeaving(sessionId);
    hasLeft.current = true;
  });
  useWhenScreenGoes(() => void leaveOnce(true));

  return { session, problem, isOver, leave, fail, close };
}
