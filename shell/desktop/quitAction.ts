import type { MessageBus } from './messageBus';

export const QUIT_PATH = '/org/tavio/Application';

const NAME = 'quit';
/** It can be chosen, and takes and keeps no value. */
const DESCRIPTION = [true, '', []];

/**
 * What GNOME's own "Quit" asks for, once a window names this path. Without it only the windows would
 * close, and an application that then hides goes on.
 */
export function serveQuitAction(bus: MessageBus, quit: () => void): void {
  bus.serve(QUIT_PATH, {
    name: 'org.gtk.Actions',
    methods: {
      List: { out: { names: 'as' }, handler: () => [NAME] },
      Describe: { in: { name: 's' }, out: { action: '(bgav)' }, handler: () => DESCRIPTION },
      DescribeAll: { out: { actions: 'a{s(bgav)}' }, handler: () => [[NAME, DESCRIPTION]] },
      Activate: {
        in: { name: 's', parameter: 'av', about: 'a{sv}' },
        handler({ name }) {
          // Outside the desktop's call, which would end without an answer.
          if (name === NAME) setImmediate(quit);
        },
      },
    },
  });
}
