"""Takes forms: writes what came into the file "request", and the body of a POST into "body". Ends with its input."""
import http.server
import sys
import threading
import urllib.parse


class Server(http.server.BaseHTTPRequestHandler):
    def do_GET(self, body=b""):
        address = urllib.parse.urlsplit(self.path)
        is_form = self.headers.get("Content-Type") == "application/x-www-form-urlencoded"
        pairs = urllib.parse.parse_qsl(address.query, True)
        pairs += urllib.parse.parse_qsl(body.decode(), True) if is_form else []
        with open("request", "w", newline="") as file:
            print(self.command, address.path, self.headers.get("Content-Type"), file=file)
            for name, value in pairs:
                print(name + ": " + value, file=file)
        with open("body", "wb") as file:
            file.write(body)
        self.send_response(500 if address.path == "/broken" else 204)
        self.end_headers()

    def do_POST(self):
        self.do_GET(self.rfile.read(int(self.headers.get("Content-Length", 0))))

    def log_message(self, *arguments):
        pass


server = http.server.HTTPServer(("127.0.0.1", 0), Server)
threading.Thread(target=server.serve_forever, daemon=True).start()
print(server.server_port, flush=True)
sys.stdin.read()
