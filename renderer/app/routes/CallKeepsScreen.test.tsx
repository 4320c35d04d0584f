import { useNavigate } from 'react-router';
import { afterEach, expect, it } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { AuthStore } from '../../core/session';
import { MicrophoneArbiter } from '../../core/sound';
import { openScreen } from '../../core/testing';
import { CallKeepsScreen } from './CallKeepsScreen';

afterEach(() => AuthStore.setState({ isAuthenticated: false }));

function Way() {
  const navigate = useNavigate();
  return (
    <button type="button" onClick={() => navigate('/chat')}>
      chat
    </button>
  );
}

it.each([
  ['stays with a telephone call, and says why', { keepsScreen: true }, true, false],
  ['goes on beside a call that has a window', {}, true, true],
  ['leaves a call when the session is over', { keepsScreen: true }, false, true],
])('%s', async (_what, about, isAuthenticated, goes) => {
  await i18nReady;
  AuthStore.setState({ isAuthenticated });
  const endCall = MicrophoneArbiter.begin('call', about);
  const screen = await openScreen(
    <CallKeepsScreen>
      <Way />
    </CallKeepsScreen>,
  );
  await screen.press('chat');
  await screen.reads(goes ? '/chat' : texts.actas.record.micBusyCall);
  expect(screen.findAll('chat')).toHaveLength(goes ? 0 : 1);
  endCall();
  await screen.unmount();
});
