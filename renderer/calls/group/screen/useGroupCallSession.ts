import { type RefObject, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { wait } from '../../../core/helpers';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { useLastingEffect } from '../../../core/ui';
import { GroupsStore } from '../../../people';
import type { CallSession, CallSource, SpokenWords } from '../../../rooms';
import { leaveGroupCallWhileLeaving, waitBrieflyFor } from '../../api';
import { endedText } from '../../oneToOne/callStore';
import { CLOSE_AFTER_END_MS, closeOrNavigate } from '../../oneToOne/closeOrNavigate';
import { useCloseAfterFailure } from '../../oneToOne/useCloseAfterFailure';
import { useWhenPageGoes } from '../../oneToOne/useWhenPageGoes';
import { GROUP_JOIN_FAILED } from '../GroupCallSource';
import { forgetGroupCall } from '../openGroupCallWindow';
import { useGroupCallEnded } from '../useGroupCallEnded';

/**
 * The person's part in a group's call, from the join to the one end of its screen. Whatever ends it, the
 * service hears once that the person has left; unless it knows, or the person goes on elsewhere.
 */
export function useGroupCallSession(
  source: CallSource,
  { groupId, callSessionId }: { groupId?: string; callSessionId?: string },
  words: RefObject<SpokenWords | null>,
) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [session, setSession] = useState<CallSession | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const hasLeft = useRef(false);
  /** Settles, with what went wrong, once nobody is in the call who doesn't want to be. */
  const joining = useRef<Promise<unknown>>(undefined);
  const [isOver, setIsOver] = useState(false);
  const [farewell, setFarewell] = useState('');
  const [hasFailed, setHasFailed] = useState(false);
  const [unsavedWords, setUnsavedWords] = useState<SpokenWords | null>(null);
  const sessionId = session?.sessionId || callSessionId;

  const join = async (isShown: () => boolean) => {
    try {
      const joined = await source.join();
      // Or the others would see somebody who isn't there.
      if (!isShown() || hasLeft.current) await source.leave(joined.sessionId);
      else setSession(joined);
      return undefined;
    } catch (error) {
      return error;
    }
  };
  useLastingEffect(() => {
    if (!groupId) return undefined;
    let isShown = true;
    joining.current = join(() => isShown);
    void joining.current.then((error) => {
      if (error && isShown) void fail(error);
    });
    return () => {
      isShown = false;
    };
  }, groupId);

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
    const left = sessionId && tellsService ? source.leave(sessionId) : undefined;
    // With the window would go who has to leave what a late answer brings.
    await waitBrieflyFor(Promise.all([left, session ? undefined : joining.current]));
    return true;
  };

  const hangUp = async () => {
    if (await leaveOnce(true)) await closeOrNavigate(navigate);
  };
  /** Nobody has pressed: what the person wants to save of the call stays until they close it. */
  const end = async ({ tellsService = true, shownMs = 0, text = t('call.callEnded') } = {}) => {
    const { current: said } = words;
    setFarewell(text);
    if (!(await leaveOnce(tellsService))) return;
    if (said && !said.isSaved()) return setUnsavedWords(said);
    await wait(shownMs);
    await closeOrNavigate(navigate);
  };

  const fail = async (error: unknown) => {
    logger.call.error('❌ [GroupCall] No se pudo entrar:', error);
    const reason = error instanceof Error ? error.message : '';
    const isUnnamed = !reason || reason === GROUP_JOIN_FAILED;
    setProblem(isUnnamed ? t('groups.call.errorJoining') : reason);
    if (await leaveOnce(true)) setHasFailed(true);
  };
  useCloseAfterFailure(hasFailed);

  useGroupCallEnded(sessionId, groupId, async (reason) => {
    const text = hasLeft.current ? null : endedText(reason);
    if (text) showErrorNotice(text);
    // It would take the words that say why along.
    await end({ tellsService: false, shownMs: text ? CLOSE_AFTER_END_MS : 0 });
  });
  useWhenPageGoes(() => {
    if (sessionId && !hasLeft.current) leaveGroupCallWhileLeaving(sessionId);
    hasLeft.current = true;
  });
  const leaveWithScreen = useEffectEvent(() => void leaveOnce(true));
  useLastingEffect(() => () => leaveWithScreen());

  return {
    session,
    problem,
    isOver,
    farewell,
    unsavedWords,
    hangUp,
    end,
    fail,
    close: () => void closeOrNavigate(navigate),
  };
}
