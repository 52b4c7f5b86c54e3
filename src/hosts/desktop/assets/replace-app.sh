#!/bin/sh
# Puts a new release in the place of the application once that has quit, and opens what is there then.
# Usage: replace-app.sh PID NEW_APP APP
while kill -0 "$1" 2>/dev/null; do sleep 0.2; done
old="$3.old"
rm -rf "$old"
if mv "$3" "$old"; then
  if mv "$2" "$3"; then rm -rf "$old"; else mv "$old" "$3"; fi
fi
exec open "$3"
