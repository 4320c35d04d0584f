import type { Connection } from './connection';

/** The engine lets no page paste by a command. The shell does it, for a person who has just pressed something. */
export function allowPasting(connection: Connection): void {
  const execCommand = document.execCommand.bind(document);
  document.execCommand = (command, ...rest) => {
    if (command.toLowerCase() !== 'paste') return execCommand(command, ...rest);
    if (!navigator.userActivation.isActive) return false;
    void connection.askShell('paste');
    return true;
  };
}
