"""A time-stamp authority for the tests, over openssl. The path says how it behaves. Prints its port; ends with its input."""
import http.server
import subprocess
import sys
import threading

CONFIGURATION = '''[tsa]
default_tsa = t
[t]
serial = serial
default_policy = 1.2.3.4
digests = sha1, sha256
signer_digest = sha256
[ext]
extendedKeyUsage = critical, timeStamping
'''


def run(command):
    subprocess.run(command, shell=True, check=True, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)


class Handler(http.server.BaseHTTPRequestHandler):
    def log_message(self, *arguments):
        pass

    def do_POST(self):
        request = self.rfile.read(int(self.headers['Content-Length']))
        if self.path == '/refuse':  # this authority does not know the digest
            request = request.replace(bytes.fromhex('608648016503040201'), bytes.fromhex('608648016503040203'))
        with open('query', 'wb') as file:
            file.write(request)
        if self.path == '/other':
            run('echo other > text; openssl ts -query -data text -sha256 -cert -out query')
        options = '-chain chain.pem' if self.path == '/large' else ''
        run(f'openssl ts -reply -config ts.cnf -queryfile query -signer tsa.pem -inkey tsa.key {options} -out answer')
        with open('answer', 'rb') as file:
            answer = file.read()
        self.send_response(200)
        self.send_header('Content-Type', 'application/timestamp-reply')
        self.send_header('Content-Length', str(len(answer)))
        self.end_headers()
        self.wfile.write(answer)


with open('ts.cnf', 'w') as file:
    file.write(CONFIGURATION)
run('echo 01 > serial; openssl req -newkey rsa:2048 -nodes -keyout tsa.key -out tsa.csr -subj /CN=Clock; openssl x509 -req '
    '-in tsa.csr -signkey tsa.key -extfile ts.cnf -extensions ext -out tsa.pem; for i in $(seq 30); do cat tsa.pem; done > '
    'chain.pem')
server = http.server.HTTPServer(('127.0.0.1', 0), Handler)
print(server.server_port, flush=True)
threading.Thread(target=server.serve_forever, daemon=True).start()
sys.stdin.read()
