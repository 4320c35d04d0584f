import {
  next,
  startTestService,
  type TestServiceOptions,
  textMessage,
} from '../../service/testing';
import { startCaller } from './caller';

export type TwoCallers = Awaited<ReturnType<typeof startTwoCallers>>;

/** Two people who have written to each other, each at a computer of their own, and a service. */
export async function startTwoCallers(
  options: TestServiceOptions = {},
  /** Gives the first of them another way to the service. */
  lineTo = async (origin: string) => origin,
) {
  const service = await startTestService({ sampleWorld: true, ...options });
  const users = [
    await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' }),
    await service.signUp('ben', { preferred_language: 'fr', voice_gender: 'male' }),
  ] as const;
  const socket = service.connect('/messaging', users[1].token);
  const sent = next(socket, 'message_sent');
  socket.emit('send_message', textMessage({ receiver_id: users[0].id }, 'On se parle ?'));
  await sent;
  socket.disconnect();
  const [ana, ben] = await Promise.all([
    startCaller(await lineTo(service.origin), users[0], 'es'),
    startCaller(service.origin, users[1], 'fr'),
  ]);
  return {
    service,
    users,
    ana,
    ben,
    async quit(): Promise<void> {
      await Promise.all([ana.quit(), ben.quit()]);
      await service.close();
    },
  };
}
