import { DoorOpen } from 'lucide-react';

export function PulsingDoorIcon() {
  return (
    <span className="guest-card-icon guest-card-door">
      <DoorOpen size={28} />
    </span>
  );
}
